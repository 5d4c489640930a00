// Putting a truck somewhere, for all peers.
#include "engine/core/log.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/failures/respawn_targets.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

void NetworkTruck::SeedNetworkPose(Vec3 position, Quat rotation) {
    networkPosition = position;
    networkRotation = rotation;
}

// The numbers are sent as thousandths, so they are always finite. But a rotation may have any length.
void NetworkTruck::MoveViaController(Vec3 position, Quat rotation, bool kinematicAfterMove, bool seatOnGround) {
    if (Network()) rpcMoveViaController_(position, rotation, kinematicAfterMove, seatOnGround);
}

// Only the session's leader may place all trucks, and players their own. Others could only do harm.
bool NetworkTruck::Obeys(Sender by) const {
    return by.player == Network()->Session().Master() || by.player == Network()->StateAuthority() ||
           by.player == ownerPlayerRef.Get() || by.player == driverPlayerRef.Get();
}

void NetworkTruck::PerformMoveViaController(Sender by, Vec3 position, Quat rotation, bool kinematicAfterMove,
                                            bool seatOnGround) {
    if (!Obeys(by)) return;
    if (!IsMine() || !GetObject().ActiveInHierarchy())
        return Log::Warning("[MP][NetworkTruck][PerformTransformOperation] Skipping - invalid network state for " + Name());
    const Vec3 from = GetTransform().Position();
    const Quat turned = GetTransform().Rotation();
    carController->hold->HoldForPlacement();
    if (seatOnGround) carController->MoveToGround(position, Normalise(rotation));
    else carController->placement->MoveToAir(position, Normalise(rotation));
    RespawnTargets::FollowTruck(GetTransform(), from, turned);
    carController->hold->ReleaseFromPlacement();
    if (TrickMachine* const tricks = carController->trickController.get()) tricks->CancelTrick(), tricks->WaitForGround();
    SetKinematic(kinematicAfterMove);
    ClearForces();
    SeedNetworkPose(GetTransform().Position(), GetTransform().Rotation());
    networkVelocity = networkAngularVelocity = Vec3();
    teleportTick = int(unsigned(teleportTick.Get()) + 1);
}

// A truck has no joints until it is initialised, so it must be held.
void NetworkTruck::SetKinematic(bool kinematic) {
    if (rigidBody_) rigidBody_->SetKinematic(kinematic || !carController->isInit);
}

void NetworkTruck::ClearForces() {
    if (rigidBody_ && !rigidBody_->Kinematic()) rigidBody_->SetVelocity({}), rigidBody_->SetSpin({});
}

void NetworkTruck::Respawn() { carController->Respawn(true); }

}  // namespace game
