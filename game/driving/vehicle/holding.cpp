// A truck that does not drive: held while somebody places it, posed in the garage, or on a stand.
#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/joint.h"
#include "engine/physics/physics.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

CarController::HeldBody::HeldBody(Body& held)
    : body(&held), kinematic(held.Kinematic()), interpolated(held.Interpolated()), frozen(held.Frozen()) {}

void CarController::HeldBody::Release() const {
    if (!body) return;
    body->SetKinematic(kinematic);
    body->SetInterpolated(interpolated);
    body->SetFrozen(frozen);
    Halt(*body);
}

void CarController::Halt(Body& body) {
    if (body.Kinematic()) return;
    body.SetVelocity({});
    body.SetSpin({});
}

// ---- While it is placed

void CarController::HoldForPlacement() {
    for (Body* body : GetAll<Body>(Where::Below)) {
        const auto known = std::ranges::find_if(placementBodies_, [&](const HeldBody& held) { return held.body == body; });
        if (known == placementBodies_.end()) placementBodies_.emplace_back(*body);
        else if (!body->Kinematic()) known->kinematic = false;
        body->SetKinematic(true);
        body->SetInterpolated(false);
    }
}

void CarController::ReleaseFromPlacement() {
    if (placementBodies_.empty()) return;
    Physics::Sync();
    for (const HeldBody& held : std::exchange(placementBodies_, {})) held.Release();
    SettleOnSprings();
}

// ---- In the garage

void CarController::SetPosePreviewPhysicsActive(bool active) {
    if (active == PosePreviewPhysicsActive()) return;
    if (!active) {
        for (const HeldBody& held : std::exchange(posePreviewBodies_, {})) held.Release();
        if (!std::exchange(posePreviewCreatedPhysicsJoints_, false)) return;
        Destroy(std::exchange(cFront, {}).Get());
        Destroy(std::exchange(cBack, {}).Get());
        return;
    }
    if (!cFront || !cBack) posePreviewCreatedPhysicsJoints_ = InitializePhysics();
    for (Body* body : RigBodies()) {
        posePreviewBodies_.emplace_back(*body);
        // A kinematic axle would ride on the chassis that it is to hold up, and both would sink for ever.
        body->SetKinematic(false);
        body->SetFrozen(body == chassis.Get() ? Freeze::None : Freeze::All);
        Halt(*body);
    }
}

void CarController::InitializeGarage() {
    ClearSkidmarks();
    InitializeDisplayOnWheels(false);
}

void CarController::InitializeDisplayOnWheels(bool matchGameplay) {
    Initialise(matchGameplay);
    marksSuppressed = true;
    if (engine) engine->Deinitialise();
    RebuildSuspension();
    chassis->SetFrozen(Freeze::X | Freeze::Z | Freeze::TurnY | Freeze::TurnZ);  // it may only sink and nod
}

}  // namespace game
