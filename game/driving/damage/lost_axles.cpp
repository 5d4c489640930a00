#include "game/driving/damage/lost_axles.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/joint.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/render/renderer.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/lost_wheels.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float AxleSagMaxRoll = 42, AxleSagAnchorMax = 0.35f;  // degrees, metres
static constexpr float kCollapsed = 0.95f;                             // from this drop on, the chassis lies on the axle
static constexpr float AxleContactMaxDepenetration = 1.5f;             // m/s
static constexpr float CollapsedContactDamping = 18;                   // a second

// What holds each axle to the chassis.
static constexpr std::string_view AxleLinkRodNames[2][8] = {
    {"ShockFL", "ShockFR", "RodFLb", "FLR1b", "FLR2b", "RodFRb", "FRR1b", "FRR2b"},
    {"ShockBL", "ShockBR", "RodBLb", "BLR1b", "BLR2b", "RodBRb", "BRR1b", "BRR2b"},
};

void LostAxles::Detach(int axle) {
    Body* const body = damage_.AxleBody(axle);
    if (!body || axle < 0 || axle > 1 || axleOffPose_[std::size_t(axle)] || damage_.wheels.empty()) return;
    const Transform &place = body->GetTransform(), &truck = damage_.carController->GetTransform();
    axleOffPose_[std::size_t(axle)] = {place.LocalPosition(), place.LocalRotation()};

    for (int corner : {2 * axle, 2 * axle + 1}) {
        Wheel* const wheel = damage_.WheelAt(corner);
        if (!wheel || wheel->broken) continue;
        axleOffWheels_.insert(corner);
        wheels_.TakeOff(corner, *wheel);
    }
    if (Drivetrain* drivetrain = damage_.carController->drivetrain.Get())
        drivetrain->CutDrive(axle, DriveCut::AxleOff, true);

    (axle == 0 ? damage_.carController->cFront : damage_.carController->cBack) = nullptr;
    for (Joint* joint : truck.Root().GetAll<Joint>(Where::Below, Inactive::Include))
        if (&joint->GetObject() == &body->GetObject() ? joint->Connected() == damage_.carController->chassis.Get()
                                                      : joint->Connected() == body)
            Destroy(joint);

    Random& chance = Random::Shared();
    body->AddForce(truck.Up() * -2.5f - truck.Forward() * 1.2f + chance.InSphere() * 0.6f, Push::Velocity);
    body->AddTorque(chance.InSphere() * 4, Push::Velocity);
    BreakawayPart::PlayBreakFx(body->WorldCentreOfMass());
    ScrapeFX::Sparks(body->WorldCentreOfMass(), -truck.Up(), 5);
    BreakAxleMountPins(axle);
    BreakAxleSuspensionLinks(axle);
}

// The links stay on the chassis, and dangle.
void LostAxles::BreakAxleMountPins(int axle) {
    const Transform& truck = damage_.carController->GetTransform();
    const Vec3 middle = (axle == 0 ? damage_.carController->front : damage_.carController->back)->GetTransform().Position();
    std::vector<Renderer*> pins = TruckFailureUtility::SuspensionPins(truck);
    std::ranges::sort(
        pins, {}, [&](const Renderer* pin) { return std::abs(Dot(pin->WorldBounds().centre - middle, truck.Forward())); });
    pins.resize(std::min(pins.size(), std::clamp<std::size_t>(pins.size() / 2, 1, 4)));

    Random& chance = Random::Shared();
    for (Renderer* pin : pins) {
        SceneObject& copy = TruckFailureUtility::CopyInPlace(pin->GetTransform(), "_AxlePin");
        pin->SetEnabled(false);
        const float down = chance.Range(0.2f, 0.7f), right = chance.Range(-0.7f, 0.7f), ahead = chance.Range(-0.3f, 0.3f);
        BreakawayPart::FallOff(copy.GetTransform(), truck.DirectionToWorld({right, -down, ahead}), 0.25f, 0);
        axleLinkBreaks_.push_back({axle, {pin}, &copy});
    }
}

void LostAxles::BreakAxleSuspensionLinks(int axle) {
    const Transform& truck = damage_.carController->GetTransform();
    const auto places = truck.GetAll<Transform>(Where::Below);
    for (std::string_view name : AxleLinkRodNames[axle]) {
        const auto found = std::ranges::find_if(places, [&](const Transform* place) { return place->Name() == name; });
        if (found == places.end()) continue;
        AxleLinkBreak link{axle, {}, {}};
        for (Renderer* part : (*found)->GetAll<Renderer>(Where::Below))
            if (part->Enabled()) link.hidden.push_back(part);
        if (link.hidden.empty()) continue;

        SceneObject& clone = Instantiate((*found)->GetObject(), (*found)->Parent());
        clone.SetName(std::string(name) + "_Sheared");
        link.clone = &clone;
        for (const Ref<Renderer>& part : link.hidden) part->SetEnabled(false);
        BreakawayPart::Dangle(clone.GetTransform(), *damage_.carController->chassis,
                              {.hingeAxis = clone.GetTransform().DirectionToLocal(truck.Right()),
                               .mass = 2,
                               .stiffness = 0.25f,
                               .breakLoad = 999,
                               .despawnAfter = 0,
                               .breakForce = 9000,
                               .breakTorque = 4000,
                               .initialWhip = 4});
        axleLinkBreaks_.push_back(std::move(link));
    }
}

void LostAxles::Restore(int axle) {
    Body* const body = damage_.AxleBody(axle);
    if (!body || axle < 0 || axle > 1) return;
    if (auto& pose = axleOffPose_[std::size_t(axle)]) {
        body->GetTransform().SetLocalPose(pose->localPos, pose->localRot);
        body->SetVelocity({});
        body->SetSpin({});
        pose.reset();
    }
    for (int corner : {2 * axle, 2 * axle + 1})
        if (Wheel* wheel = damage_.WheelAt(corner); wheel && axleOffWheels_.erase(corner))
            wheels_.PutBack(corner, *wheel, *body);
    if (Drivetrain* drivetrain = damage_.carController->drivetrain.Get())
        drivetrain->CutDrive(axle, DriveCut::AxleOff, false);

    std::erase_if(axleLinkBreaks_, [&](const AxleLinkBreak& link) {
        if (link.axle != axle) return false;
        Destroy(link.clone.Get());
        for (const Ref<Renderer>& part : link.hidden)
            if (part) part->SetEnabled(true);
        return true;
    });
}

// ---- Sagging

void LostAxles::SetSag(TruckFailureId id, int axle, float roll, float drop) {
    ConfigurableJoint* const joint = damage_.AxleJoint(axle);
    if (axle < 0 || axle > 1) return;
    if (auto& original = axleOrig_[std::size_t(axle)]; joint && !original)
        original = {joint->About(Joint::X), joint->Along(Joint::Y), joint->ConnectedAnchor(), joint->AutoAnchor()};
    axleSag_[{id, axle}] = {roll, Clamp01(drop)};
    RecomposeAxle(axle);
}

void LostAxles::ClearSag(TruckFailureId id) {
    for (int axle : {0, 1})
        if (axleSag_.erase({id, axle})) RecomposeAxle(axle);
}

void LostAxles::ClearAllSag() {
    axleSag_.clear();
    for (int axle : {0, 1}) RecomposeAxle(axle);
}

// The rolls of all causes add up; of their drops, only the deepest counts.
void LostAxles::RecomposeAxle(int axle) {
    AxleSag sag;
    for (const auto& [key, asked] : axleSag_) {
        if (key.second != axle) continue;
        sag.roll += asked.roll;
        sag.drop = std::max(sag.drop, asked.drop);
    }
    ConfigurableJoint* const joint = damage_.AxleJoint(axle);
    auto& original = axleOrig_[std::size_t(axle)];
    if (sag.drop < kCollapsed || (joint && original)) UpdateAxleBodyContact(axle, sag.drop >= kCollapsed);
    if (!joint || !original) return;
    JointAxis roll = original->roll, travel = original->travel;
    if (std::abs(sag.roll) < 0.01f && sag.drop <= 0.001f) {
        joint->SetAbout(Joint::X, roll);
        joint->SetAlong(Joint::Y, travel);
        joint->SetAutoAnchor(original->autoAnchor);  // first: it takes the anchor from where the sagging axle is now
        joint->SetConnectedAnchor(original->connectedAnchor);
        original.reset();
        return;
    }

    const float lean = std::clamp(sag.roll / AxleSagMaxRoll, -1.f, 1.f), worst = std::max(std::abs(lean), sag.drop);
    joint->SetAutoAnchor(false);
    joint->SetConnectedAnchor(original->connectedAnchor + Vec3{lean * AxleSagAnchorMax, 0, 0});
    roll.drive.spring *= 1 - 0.7f * worst;
    roll.drive.maxForce *= 1 - 0.5f * worst;
    roll.drive.damper = std::max(roll.drive.damper, 0.6f * roll.drive.spring);
    travel.drive.spring *= 1 - 0.98f * sag.drop;
    travel.drive.damper = std::max(travel.drive.damper, 0.6f * travel.drive.spring);
    joint->SetAbout(Joint::X, roll);
    joint->SetAlong(Joint::Y, travel);
}

static std::vector<Collider*> CollidersOf(const Body& body) {
    std::vector<Collider*> own;
    for (Collider* collider : body.GetAll<Collider>(Where::Below, Inactive::Include))
        if (collider->AttachedBody() == &body) own.push_back(collider);
    return own;
}

// Colliders that lie within each other all the time are left alone: they would jack the truck up.
void LostAxles::UpdateAxleBodyContact(int axle, bool touches) {
    AxleContact& contact = axleContact_[std::size_t(axle)];
    Body *const body = damage_.AxleBody(axle), *const chassis =
                                                   damage_.carController ? damage_.carController->chassis.Get() : nullptr;
    if (touches != contact.pairs.empty() || !body || !chassis) return;
    const bool otherTouches = !axleContact_[std::size_t(1 - axle)].pairs.empty();
    if (!touches) {
        for (const AxleContact::Pair& pair : contact.pairs)
            if (pair.axle && pair.chassis) Physics::Ignore(*pair.axle, *pair.chassis, pair.wasIgnored);
        contact.pairs.clear();
        body->SetMaxPushOut(contact.pushOut);
        if (!otherTouches) chassis->SetMaxPushOut(chassisDepenetrationOrig_);
        return;
    }
    for (Collider* below : CollidersOf(*body))
        for (Collider* above : CollidersOf(*chassis)) {
            if (Physics::Overlapping(*below, *above)) continue;
            contact.pairs.push_back({below, above, Physics::Ignored(*below, *above)});
            Physics::Ignore(*below, *above, false);
        }
    if (contact.pairs.empty()) return;
    contact.pushOut = body->MaxPushOut();
    if (!otherTouches) chassisDepenetrationOrig_ = chassis->MaxPushOut();
    for (Body* each : {body, chassis}) each->SetMaxPushOut(AxleContactMaxDepenetration);
}

void LostAxles::OnPhysics() {
    std::array<float, 2> deepest{};
    for (const auto& [key, sag] : axleSag_)
        deepest[std::size_t(key.second)] = std::max(deepest[std::size_t(key.second)], sag.drop);
    for (int axle : {0, 1}) {
        BearDown(axle, deepest[std::size_t(axle)]);
        DampCollapsedAxleContact(axle);
    }
}

// The wheels carry the chassis' weight directly, so the springs never feel it. Where a spring gives way, the weight must be
// put on the axle here.
void LostAxles::BearDown(int axle, float drop) {
    Body *const body = damage_.AxleBody(axle), *const chassis = damage_.carController->chassis.Get();
    if (drop <= 0 || !damage_.AxleJoint(axle) || !body || !chassis || !damage_.carController->cardynamics->borne.chassis)
        return;
    const Vec3 share = Physics::Gravity() * (drop * chassis->Mass() / 2), at = body->WorldCentreOfMass();
    chassis->AddForceAt(share, at);
    body->AddForceAt(-share, at);
}

// The chassis settles on its axle, and does not bounce on it.
void LostAxles::DampCollapsedAxleContact(int axle) {
    Body *const body = damage_.AxleBody(axle), *const chassis = damage_.carController->chassis.Get();
    if (axleContact_[std::size_t(axle)].pairs.empty() || !body || !chassis || body == chassis) return;
    const Vec3 up = damage_.GetTransform().Up();
    const float apart = Dot(up, chassis->Velocity() - body->Velocity());
    if (std::abs(apart) < 0.015f) return;
    const float mass = chassis->Mass() * body->Mass() / std::max(1.f, chassis->Mass() + body->Mass());
    const Vec3 impulse = up * ((1 - std::exp(-CollapsedContactDamping * Time::Delta())) * apart * mass);
    chassis->AddForce(-impulse, Push::Impulse);
    body->AddForce(impulse, Push::Impulse);
}

void LostAxles::OnDestroy() {
    for (const AxleLinkBreak& link : axleLinkBreaks_) Destroy(link.clone.Get());
}

}  // namespace game
