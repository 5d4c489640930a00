#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/joint.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/upgrades.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/parts/truck_suspension.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_rig.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/vehicle/wheelie_forces_settings.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/scene/layers.h"

using namespace engine;

namespace game {
namespace {

constexpr float kChassisMass = 750, kAxleMass = 850;  // kg
constexpr float kTravel = 0.5f, kRoll = 55;           // metres, degrees, to each side

struct AxleSprings {
    Drive travel, roll;
};
constexpr AxleSprings kBackSprings{{203120, 0, 80000}, {78400, 300, 40000}};
constexpr AxleSprings kFrontSprings{{222720, 0, 80000}, {98400, 300, 70000}};

// The joint's x runs along the truck and its y upwards: the axle travels along y and rolls about x.
ConfigurableJoint& TieAxle(SceneObject& axle, Body& chassis, AxleSprings springs, float share) {
    springs.travel.spring *= share;
    auto& joint = axle.Add<ConfigurableJoint>();
    joint.SetAxis(Vec3::Forward());
    joint.SetSecondAxis(Vec3::Up());
    joint.SetAlong(Joint::X, {Motion::Locked});
    joint.SetAlong(Joint::Y, {Motion::Limited, -kTravel, kTravel, springs.travel});
    joint.SetAlong(Joint::Z, {Motion::Locked});
    joint.SetAbout(Joint::X, {Motion::Limited, -kRoll, kRoll, springs.roll});
    joint.SetAbout(Joint::Y, {Motion::Locked});
    joint.SetAbout(Joint::Z, {Motion::Locked});
    joint.SetConnected(&chassis);
    return joint;
}

void Prepare(Body& body, float mass) {
    body.SetMass(mass);
    body.SetContinuous(true);
    body.SetInterpolated(true);
    body.SetMaxSpin(10);  // rad/s; nothing that drives gets there
}

}  // namespace

bool TruckRig::InitializePhysics() {
    truck_.chassis = truck_.truckRigidbodyChassis->Get<Body>();
    truck_.back = truck_.truckRigidbodyBack->Get<Body>();
    truck_.front = truck_.truckRigidbodyFront->hasRigidbody ? truck_.truckRigidbodyFront->Get<Body>() : truck_.back.Get();
    if (!truck_.chassis || !truck_.back || !truck_.front) return false;
    DecoupleSoftBones();
    for (Body* body : Bodies()) Prepare(*body, body == truck_.chassis.Get() ? kChassisMass : kAxleMass);
    BuildJoints();
    for (Body* body : Bodies()) body->SetCentreOfMass(truck_.centerOfMassOffset);

    truck_.truckSuspension = truck_.Get<TruckSuspension>(Where::Below);
    if (truck_.truckSuspension) {
        truck_.truckSuspension->front = truck_.truckRigidbodyFront;
        truck_.truckSuspension->back = truck_.truckRigidbodyBack;
        truck_.truckSuspension->SetTarget(truck_.links.suspensionTarget);
    }
    return true;
}

// Soft ornaments that begin inside the truck must not push it away.
void TruckRig::DecoupleSoftBones() const {
    const int soft = engine::Layers::Index("SoftNoDrive");
    const auto all = truck_.GetAll<Collider>(Where::Below, Inactive::Include);
    for (Collider* bone : all) {
        if (bone->GetObject().Layer() != soft) continue;
        for (Collider* other : all)
            if (other->GetObject().Layer() != soft && Physics::Overlapping(*bone, *other)) Physics::Ignore(*bone, *other);
    }
}

List<Body*> TruckRig::Bodies() const {
    List<Body*> bodies;
    for (Body* body : {truck_.chassis.Get(), truck_.back.Get(), truck_.front == truck_.back ? nullptr : truck_.front.Get()})
        if (body) bodies.push_back(body);
    return bodies;
}

void TruckRig::BuildJoints() {
    Destroy(truck_.cBack.Get());
    Destroy(truck_.cFront.Get());
    const float share = truck_.cardynamics->springShare;
    truck_.cBack = &TieAxle(truck_.back->GetObject(), *truck_.chassis, kBackSprings, share);
    truck_.cFront = &TieAxle(truck_.front->GetObject(), *truck_.chassis, kFrontSprings, share);
    if (truck_.isInit && truck_.player) truck_.fitted->RebuildSuspension();
}

// A joint rests where it is made: made on loaded springs, it would leave the truck standing higher.
void TruckRig::RebuildSuspensionJoints() {
    TruckPlacement& placement = *truck_.placement;
    placement.frontAxleShift = placement.backAxleShift = {};
    placement.RestoreAxles();
    BuildJoints();
    placement.LetSuspensionBeTuned();
    // Without its axle the chassis lay on the ground, so the axle is below the ground now.
    if (const auto contact = placement.TryGetGroundContactLift(Layers::Instance().ground); contact && contact->lift > 0)
        placement.MoveTo(truck_.GetTransform().Position() + Vec3::Up() * contact->lift, truck_.GetTransform().Rotation());
}

// What the engine gives with the parts that are fitted, and with the weakest and the strongest there are.
struct HorsePower {
    float now = 600, least = 500, most = 800;
};
static HorsePower PowerOf(const TruckAsset* truck) {
    if (!truck) return {};
    return {float(Database::FindTruckHorsePower(*truck)), float(Database::FindTruckMinHorsePower(*truck)),
            float(Database::FindTruckMaxHorsePower(truck))};
}

// With two gears, strong engines pulled up to 5 % harder than with the single one for which 0.0024 was chosen. So what lies above
// some 1,370 HP counts less.
float TruckRig::PowerFactor(float horsepower, float tuned) {
    constexpr float kStrong = 3.3f, kCounts = 0.72f;
    const float factor = tuned * 0.026f + horsepower * 0.0024f;
    return factor - std::max(factor - kStrong, 0.f) * (1 - kCounts);
}

void TruckRig::SetUpPower(float powerMultiplier, bool onHardMode) {
    const HorsePower power = PowerOf(truck_.truckInfo);
    float factor = powerMultiplier;
    if (truck_.player) {
        // Replaces what the template says. To tune the top speed, change `finalDriveRatio`.
        truck_.drivetrain->gearRatios.at(2) = 2.5f;
        if (truck_.drivetrain->gearRatios.size() > 3) truck_.drivetrain->gearRatios[3] = 1.5f;
        // If all parts give the same power, there is no range.
        const float range = power.most - power.least;
        const float tuned = range > 0 ? (power.now - power.least) / range : 0;
        factor = PowerFactor(power.now, tuned);
        if (const auto* wheelies = WheelieForcesSettings::Instance())
            truck_.horsepowerWheelieModifier = wheelies->GetModifierForHorsepower(int(power.now));
    } else if (onHardMode) {
        factor = PowerFactor(power.most, powerMultiplier);
    }
    truck_.drivetrain->powerMultiplier = truck_.drivetrain->powerMultiplierOrg = factor;
}

void TruckRig::SetUpWheels() {
    static constexpr int kOpposite[] = {1, 0, 3, 2};
    const Layers& layers = Layers::Instance();
    for (int i = 0; i < int(truck_.allWheels.size()); i++) {
        Wheel& wheel = *truck_.allWheels[i];
        if (i < 4) {
            const bool isFront = i < 2;
            wheel.mass = 650;
            wheel.oppositeWheel = kOpposite[i];
            wheel.handbrakeFrictionTorque = 4000;
            wheel.isFront = isFront;
            wheel.isBack = !isFront;
            wheel.maxSteeringAngle = isFront ? 23 : -10;  // the rear wheels steer the other way
        }
        wheel.layerMaskNoSoft = layers.soft;
        wheel.cardynamics = truck_.cardynamics;
        const bool onFront = wheel.wheelPos == WheelPos::FRONT_LEFT || wheel.wheelPos == WheelPos::FRONT_RIGHT;
        if (!wheel.broken) wheel.Initialise(onFront ? truck_.front.Get() : truck_.back.Get(), truck_.player);
    }
}

void TruckRig::TakeApart() {
    for (Joint* joint : {truck_.cBack.Get(), truck_.cFront.Get()}) Destroy(joint);
    for (Body* body : Bodies()) Destroy(body);
}

void TruckRig::ChangeSteering(int steer) { truck_.drivetrain->steering = Steering(steer); }

void TruckRig::SetColliderLayers(int layer) {
    for (Body* axle : {truck_.front.Get(), truck_.back.Get()})
        if (Collider* first = axle ? axle->Get<Collider>(Where::Below) : nullptr) first->GetObject().SetLayer(layer);
}

float TruckRig::CarriedWeight() const {
    const auto& borne = truck_.cardynamics->borne;
    float weight = borne.chassis ? 0 : truck_.chassis->Mass();
    if (!borne.back) weight += truck_.back->Mass();
    if (!borne.front && truck_.front != truck_.back) weight += truck_.front->Mass();
    for (const Ref<Wheel>& wheel : truck_.allWheels) weight += wheel && !wheel->broken ? wheel->mass : 0;
    return weight;
}

}  // namespace game
