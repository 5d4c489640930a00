// Putting a truck somewhere, so that it sits there as it would after driving up.
#include <algorithm>

#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/joint.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/failures/respawn_targets.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/scene/layers.h"

using namespace engine;

namespace game {

static constexpr float TyreVerticalRate = 59000;  // N/m
static constexpr int SeatSteps = 16;
static constexpr float SeatSettleSpeed = 0.15f;  // m/s

void CarController::RestoreAxles() {
    truckRigidbodyFront->GetTransform().SetLocalPose(orgFront_.position + frontAxleShift, orgFront_.rotation);
    truckRigidbodyBack->GetTransform().SetLocalPose(orgBack_.position + backAxleShift, orgBack_.rotation);
}

float CarController::StandsHigher() const {
    const float byTyres = allWheels.empty() || !allWheels[0] ? 0 : allWheels[0]->TyreGrowth();
    return byTyres - std::min(frontAxleShift.y, backAxleShift.y) * GetTransform().WorldScale().y;
}

void CarController::LetSuspensionBeTuned() {
    onSuspensionBuilt.Raise();
    if (frontAxleShift != Vec3() || backAxleShift != Vec3() || StandsHigher() > 0)
        MoveTo(GetTransform().Position() + Vec3::Up() * std::max(StandsHigher(), 0.f), GetTransform().Rotation());
}

void CarController::MoveTo(Vec3 position, Quat rotation) {
    GetTransform().SetPose(position, rotation);
    RestoreAxles();
    Physics::Sync();
}

void CarController::MoveToGround(Vec3 position, Quat rotation) {
    MoveTo(position, rotation);
    ApplyStaticShockSag();
    if (const auto contact = TryGetGroundContactLift(Layers::Instance().ground))
        GetTransform().SetPosition(GetTransform().Position() + Vec3::Up() * contact->lift);
    Physics::Sync();
}

// Looks for ground below a point; on a miss from ever higher up, in case the point lies below it.
static std::optional<Hit> GroundBelow(Vec3 point, uint32_t layers, const SceneObject& truck) {
    for (int i = 0; i < 25; i++) {
        const Ray ray{point + Vec3::Up() * float(1 + 5 * i), {0, -1, 0}};
        if (const auto hit = Physics::Raycast(ray, 25, {.layers = layers, .except = &truck})) return hit;
    }
    return {};
}

void CarController::Respawn(Vec3 position, Quat rotation, bool moveBackward) {
    const Pose before{GetTransform().Position(), GetTransform().Rotation()};
    MoveTo(position, rotation);
    RespawnTargets::FollowTruck(GetTransform(), before.position, before.rotation);
    Respawn(moveBackward);
}

void CarController::Respawn(bool moveBackward) {
    const Transform& place = GetTransform();
    const uint32_t mask = engine::Layers::Mask({"Ground", "Wall", "Backflip"});
    const Vec3 origin = place.Position(), forward = place.Forward();
    const Quat turned = place.Rotation();

    Vec3 ground = origin;
    float nearest = kInfinity;
    const auto probe = [&](Vec3 point) {
        const auto hit = GroundBelow(point, mask, GetObject());
        if (!hit || Distance(hit->point, origin) >= nearest) return;
        nearest = Distance(hit->point, origin);
        ground = hit->point;
    };
    probe(moveBackward ? origin - 0.5f * forward : origin);
    for (size_t i = 0; i < std::min<size_t>(allWheels.size(), 4); i++) {
        const Component* const corner =
            allWheels[i] ? allWheels[i].Get() : static_cast<Component*>((i < 2 ? front : back).Get());
        if (corner) probe(corner->GetTransform().Position());
    }

    const float height = orgRendererHeight_ * place.WorldScale().y + (isTankTruck ? 0.5f : 0) + StandsHigher();
    MoveTo(ground + Vec3::Up() * (height - TyreSink()), Quat::Look(Normalise(Vec3{forward.x, 0, forward.z})));
    ApplyStaticShockSag();
    Physics::Sync();
    for (Body* body : GetAll<Body>(Where::Below)) Halt(*body);
    RespawnTargets::FollowTruck(place, origin, turned);
    SettleOnSprings();

    if (trickController) trickController->CancelTrick();
    drivetrain->frictionTorque = drivetrain->torque = drivetrain->throttle = 0;
    for (const Ref<Wheel>& wheel : allWheels)
        if (wheel) wheel->Reset();
    respawnTime = Time::Now();
}

// ---- At rest

float CarController::TyreSink() const {
    const auto unbroken = std::ranges::find_if(allWheels, [](const auto& wheel) { return wheel && !wheel->broken; });
    return unbroken != allWheels.end() ? (*unbroken)->mass * -Physics::Gravity().y / TyreVerticalRate : 0;
}

// Wheels carry the truck's weight, so that its springs rest where they were made.
void CarController::ApplyStaticShockSag() {
    truckRigidbodyFront->GetTransform().SetLocalPosition(orgFront_.position + frontAxleShift);
    truckRigidbodyBack->GetTransform().SetLocalPosition(orgBack_.position + backAxleShift);
}

std::optional<CarController::ContactLift> CarController::TryGetContactLift(Vec3 probeOffset, uint32_t layers) const {
    std::optional<ContactLift> most;
    const float sink = TyreSink();
    for (const Ref<Wheel>& wheel : allWheels) {
        if (!wheel || wheel->broken || !wheel->ModelTransform()) continue;
        const Vec3 centre = wheel->ModelTransform()->Position();
        const auto hit = GroundBelow(centre + probeOffset, layers, GetObject());
        if (!hit) continue;
        const float lift = hit->point.y + wheel->radius - sink - centre.y;
        if (!most || lift > most->lift) most = {lift, hit->point.y};
    }
    return most;
}

void CarController::SettleOnSprings() {
    groundSeat_.Stop();
    if (chassis && !chassis->Kinematic() && ActiveAndEnabled()) groundSeat_ = StartRoutine(SeatOnSprings());
}

Task<> CarController::SeatOnSprings() {
    for (int step = 0; step < SeatSteps; step++) {
        co_await NextPhysicsStep();
        for (Body* body : RigBodies()) {
            if (body->Kinematic()) continue;
            Vec3 velocity = body->Velocity();
            velocity.y = std::clamp(velocity.y, -SeatSettleSpeed, SeatSettleSpeed);
            body->SetVelocity(velocity);
        }
    }
}

}  // namespace game
