#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/joint.h"
#include "engine/physics/physics.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_marks.h"
#include "game/driving/vehicle/truck_rig.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

TruckHold::HeldBody::HeldBody(Body& held)
    : body(&held), kinematic(held.Kinematic()), interpolated(held.Interpolated()), frozen(held.Frozen()) {}

void TruckHold::HeldBody::Release() const {
    if (!body) return;
    body->SetKinematic(kinematic);
    body->SetInterpolated(interpolated);
    body->SetFrozen(frozen);
    Halt(*body);
}

void TruckHold::Halt(Body& body) {
    if (body.Kinematic()) return;
    body.SetVelocity({});
    body.SetSpin({});
}

// ---- While it is placed

void TruckHold::HoldForPlacement() {
    for (Body* body : truck_.GetAll<Body>(Where::Below)) {
        const auto known = std::ranges::find_if(placementBodies_, [&](const HeldBody& held) { return held.body == body; });
        if (known == placementBodies_.end()) placementBodies_.emplace_back(*body);
        else if (!body->Kinematic()) known->kinematic = false;
        body->SetKinematic(true);
        body->SetInterpolated(false);
    }
}

void TruckHold::ReleaseFromPlacement() {
    if (placementBodies_.empty()) return;
    Physics::Sync();
    for (const HeldBody& held : std::exchange(placementBodies_, {})) held.Release();
    truck_.SettleOnSprings();
}

// Freezes only the chassis: the axles hang on it, and find the ground below them.
void TruckHold::KeepOnSpot(bool kept) {
    if (kept == freeToMove_.has_value() || !truck_.chassis) return;
    if (kept) {
        freeToMove_ = truck_.chassis->Frozen();
        truck_.chassis->SetFrozen(Freeze::X | Freeze::Z | Freeze::TurnY);
    } else truck_.chassis->SetFrozen(*std::exchange(freeToMove_, {}));
}

// ---- In the garage

void TruckHold::SetPosePreviewPhysicsActive(bool active) {
    if (active == PosePreviewPhysicsActive()) return;
    if (!active) {
        for (const HeldBody& held : std::exchange(posePreviewBodies_, {})) held.Release();
        if (!std::exchange(posePreviewCreatedPhysicsJoints_, false)) return;
        Destroy(std::exchange(truck_.cFront, {}).Get());
        Destroy(std::exchange(truck_.cBack, {}).Get());
        return;
    }
    if (!truck_.cFront || !truck_.cBack) posePreviewCreatedPhysicsJoints_ = truck_.rig->InitializePhysics();
    for (Body* body : truck_.rig->Bodies()) {
        posePreviewBodies_.emplace_back(*body);
        // A kinematic axle would ride on the chassis that it is to hold up, and both would sink for ever.
        body->SetKinematic(false);
        body->SetFrozen(body == truck_.chassis.Get() ? Freeze::None : Freeze::All);
        Halt(*body);
    }
}

void TruckHold::InitializeGarage() {
    truck_.marks->ClearSkidmarks();
    InitializeDisplayOnWheels(false);
}

void TruckHold::InitializeDisplayOnWheels(bool matchGameplay) {
    truck_.Initialise(matchGameplay);
    truck_.marks->suppressed = true;
    if (truck_.engine) truck_.engine->Deinitialise();
    truck_.fitted->RebuildSuspension();
    // Held so that it may only sink and nod
    truck_.chassis->SetFrozen(Freeze::X | Freeze::Z | Freeze::TurnY | Freeze::TurnZ);
}

}  // namespace game
