// What fitted parts do to a truck. Each value is worked out from the stock one, so that changes never pile up.
#include <algorithm>

#include "engine/core/colour.h"
#include "engine/core/log.h"
#include "engine/net/base64.h"
#include "engine/physics/body.h"
#include "engine/physics/joint.h"
#include "engine/types/codec.h"
#include "game/data/store/upgrades.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/saving/serialization_helper.h"

using namespace engine;

namespace game {

static constexpr float kOverdriveDwell = 2,
                       kOverdriveWindOut =
                           10;  // seconds at the limiter before overdrive begins; seconds until it is complete

static float Scale(const UpgradeAsset* part, float UpgradeAsset::* scale) {
    return part && part->*scale > 0 ? part->*scale : 1;
}

const UpgradeAsset* FittedParts::AttachedPart(UpgradeType type) const {
    return truck_.truckInfo ? &Database::FindAttachedUpgrade(int(type), *truck_.truckInfo) : nullptr;
}

float FittedParts::PartStatMultiplier(UpgradeType type) const {
    return Scale(AttachedPart(type), &UpgradeAsset::statMultiplier);
}

float FittedParts::PartTopSpeedMultiplier() const {
    return Scale(AttachedPart(UpgradeType::Transmission), &UpgradeAsset::topSpeedMultiplier) *
           Scale(AttachedPart(UpgradeType::Axle), &UpgradeAsset::topSpeedMultiplier);
}

float FittedParts::PartWindOutScale() const { return Scale(AttachedPart(UpgradeType::Axle), &UpgradeAsset::windOutScale); }

// ---- Fitting

void FittedParts::Fit() {
    stock_ = {.frontSpring = truck_.cFront->Along(Joint::Y).drive.spring,
              .backSpring = truck_.cBack->Along(Joint::Y).drive.spring};
    for (const Ref<Wheel>& wheel : truck_.allWheels)
        stock_.wheels.push_back(
            {wheel, wheel->brakeFrictionTorque, wheel->handbrakeFrictionTorque, wheel->maxSteeringAngle});
    for (Body* body : {truck_.chassis.Get(), truck_.back.Get(), truck_.front == truck_.back ? nullptr : truck_.front.Get()})
        if (body) stock_.masses.push_back({body, body->Mass()});
    if (!truck_.player) return;
    ApplyPartStats();
    truck_.drivetrain->EnableTopSpeedOverdrive(PartTopSpeedMultiplier(), kOverdriveDwell,
                                               kOverdriveWindOut * PartWindOutScale());
}

void FittedParts::ApplyPartStats() {
    RebuildWheels();
    RebuildAxle();
    RebuildSuspension();
}

bool FittedParts::RebuildForPart(UpgradeType type) {
    using enum UpgradeType;
    if (type == Brakes || type == Tyres || type == Steering) RebuildWheels();
    if (type == Suspension) RebuildSuspension();
    if (type == Axle) RebuildAxle();
    return type == Suspension || type == Axle;
}

void FittedParts::RebuildWheels() {
    const float brakes = PartStatMultiplier(UpgradeType::Brakes), lock = PartStatMultiplier(UpgradeType::Steering);
    for (const auto& [wheel, brakeTorque, handbrakeTorque, steeringAngle] : stock_.wheels) {
        if (!wheel) continue;
        wheel->brakeFrictionTorque = brakes * brakeTorque;
        wheel->handbrakeFrictionTorque = brakes * handbrakeTorque;
        wheel->maxSteeringAngle = lock * steeringAngle;
    }
}

void FittedParts::RebuildAxle() {
    const float lighter = PartStatMultiplier(UpgradeType::Axle);
    for (const auto& [body, mass] : stock_.masses)
        if (body) body->SetMass(lighter * mass);
}

static void ApplyShockDrive(ConfigurableJoint& joint, float stockSpring, const UpgradeAsset& shocks) {
    JointAxis travel = joint.Along(Joint::Y);
    travel.drive.spring = Scale(&shocks, &UpgradeAsset::suspensionSpringScale) * stockSpring;
    travel.drive.damper = shocks.suspensionDamper;  // stock shocks have none
    joint.SetAlong(Joint::Y, travel);
}

void FittedParts::RebuildSuspension() {
    const UpgradeAsset* const shocks = AttachedPart(UpgradeType::Suspension);
    if (!shocks || !truck_.cFront || !truck_.cBack) return;
    ApplyShockDrive(*truck_.cFront, stock_.frontSpring, *shocks);
    ApplyShockDrive(*truck_.cBack, stock_.backSpring, *shocks);
    onShocksFitted.Raise();
}

// ---- What the garage tells

float FittedParts::TotalWeightKg() const {
    float weight = 0;
    for (const auto& [body, mass] : stock_.masses) weight += body ? body->Mass() : 0;
    for (const Ref<Wheel>& wheel : truck_.allWheels) weight += wheel ? wheel->mass : 0;
    return weight;
}

float FittedParts::EquippedWeightKg() const {
    const float lighter = PartStatMultiplier(UpgradeType::Axle);
    float weight = TotalWeightKg();
    for (const auto& [body, mass] : stock_.masses) weight += body ? lighter * mass - body->Mass() : 0;
    return weight;
}

// ---- Customisation

void FittedParts::SetAxleTrack(float frontMultiplier, float backMultiplier) {
    if (!truck_.truckRigidbodyFront || !truck_.truckRigidbodyBack) return;
    truck_.links.SetAxleTrack(truck_.truckRigidbodyFront->GetTransform(), frontMultiplier);
    truck_.links.SetAxleTrack(truck_.truckRigidbodyBack->GetTransform(), backMultiplier);
}

// Numbers, texts, vectors, colours: nothing that refers to an object or holds others.
static bool IsPlain(const Value& value) {
    const TypeRecord* const type = value.Type();
    return type && (type->GetKind() <= Kind::Text || type->GetKind() == Kind::Enum || value.As<Vec2>() || value.As<Vec3>() ||
                    value.As<Vec4>() || value.As<Quat>() || value.As<Colour>());
}

bool FittedParts::ApplyRewardBlob(std::string_view base64) {
    const std::optional<Bytes> bytes = FromBase64(base64);
    if (!bytes) Log::Warning("[CarController] Reward blob is not valid base64: wrong length or letters", &truck_);
    if (!bytes || bytes->empty()) return false;
    const char* failure = "[CarController] Failed to deserialize reward blob: ";
    try {
        auto maps = FromAuto<PropertyMaps>(*bytes);
        if (maps.empty()) return false;
        for (auto& [part, values] : maps) std::erase_if(values, [](const auto& named) { return !IsPlain(named.second); });
        failure = "[CarController] Failed to apply reward blob: ";
        SerializationHelper::LoadDataFromPropertyMaps(truck_.GetAll<ISaveableComponentData>(Where::Below, Inactive::Include),
                                                      maps);
        truck_.UpdateSuspension();
        return true;
    } catch (const std::exception& error) {
        Log::Warning(std::string(failure) + error.what(), &truck_);
        return false;
    }
}

}  // namespace game
