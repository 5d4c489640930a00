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
        const auto known = std::ranges::find_if(_placementBodies, [&](const HeldBody& held) { return held.body == body; });
        if (known == _placementBodies.end()) _placementBodies.emplace_back(*body);
        else if (!body->Kinematic()) known->kinematic = false;
        body->SetKinematic(true);
        body->SetInterpolated(false);
    }
}

void CarController::ReleaseFromPlacement() {
    if (_placementBodies.empty()) return;
    Physics::Sync();
    for (const HeldBody& held : std::exchange(_placementBodies, {})) held.Release();
    SettleOnSprings();
}

// ---- In the garage

void CarController::SetPosePreviewPhysicsActive(bool active) {
    if (active == PosePreviewPhysicsActive()) return;
    if (!active) {
        for (const HeldBody& held : std::exchange(_posePreviewBodies, {})) held.Release();
        if (!std::exchange(_posePreviewCreatedPhysicsJoints, false)) return;
        Destroy(std::exchange(cFront, {}).Get());
        Destroy(std::exchange(cBack, {}).Get());
        return;
    }
    if (!cFront || !cBack) _posePreviewCreatedPhysicsJoints = InitializePhysics();
    for (Body* body : RigBodies()) {
        _posePreviewBodies.emplace_back(*body);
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
    MarksSuppressed = true;
    if (engine) engine->Deinitialise();
    RebuildSuspension();
    chassis->SetFrozen(Freeze::X | Freeze::Z | Freeze::TurnY | Freeze::TurnZ);  // it may only sink and nod
}

}  // namespace game
