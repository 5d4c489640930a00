// Putting a truck somewhere for all peers, and holding it still on this one.
#include "engine/core/log.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

void NetworkTruck::SeedNetworkPose(Vec3 position, Quat rotation) {
    networkPosition = position;
    networkRotation = rotation;
}

// Numbers arrive as thousandths, so they are finite; a rotation may be of any length.
void NetworkTruck::MoveViaController(Vec3 position, Quat rotation, bool kinematicAfterMove, bool seatOnGround) {
    if (Network()) rpcMoveViaController_(position, rotation, kinematicAfterMove, seatOnGround);
}

void NetworkTruck::SetTransformDirect(Vec3 position, Quat rotation, bool kinematicAfterMove) {
    if (!Network()) return;
    rpcSetTransformDirect_(position, rotation, kinematicAfterMove);
    if (kinematicAfterMove) SetKinematic(true);
}

// Whoever leads the session places all trucks, and all players their own. Others could only do harm.
bool NetworkTruck::Obeys(Sender by) const {
    return by.player == Network()->Session().Master() || by.player == Network()->StateAuthority() ||
           by.player == ownerPlayerRef.Get() || by.player == driverPlayerRef.Get();
}

void NetworkTruck::TakeKinematic(Sender by, bool kinematic) {
    if (Obeys(by)) SetKinematic(kinematic);
}
void NetworkTruck::TakeSync(Sender by, bool sync) {
    if (Obeys(by)) SyncToNetworkedVariables(sync);
}

void NetworkTruck::PerformTransformOperation(bool kinematicAfterMove, const auto& place) {
    if (!IsMine() || !GetObject().ActiveInHierarchy())
        return Log::Warning("[MP][NetworkTruck][PerformTransformOperation] Skipping - invalid network state for " + Name());
    SyncToNetworkedVariables(false);
    carController->hold->HoldForPlacement();
    place();
    carController->hold->ReleaseFromPlacement();
    SetKinematic(kinematicAfterMove);
    ClearForces();
    SeedNetworkPose(GetTransform().Position(), GetTransform().Rotation());
    networkVelocity = networkAngularVelocity = Vec3();
    teleportTick = int(unsigned(teleportTick.Get()) + 1);
}

void NetworkTruck::PerformMoveViaController(Sender by, Vec3 position, Quat rotation, bool kinematicAfterMove,
                                            bool seatOnGround) {
    if (!Obeys(by)) return;
    PerformTransformOperation(kinematicAfterMove, [&] {
        if (seatOnGround) carController->MoveToGround(position, Normalise(rotation));
        else carController->MoveTo(position, Normalise(rotation));
    });
}

void NetworkTruck::PerformSetTransformDirect(Sender by, Vec3 position, Quat rotation, bool kinematicAfterMove) {
    if (!Obeys(by)) return;
    PerformTransformOperation(kinematicAfterMove, [&] { GetTransform().SetPose(position, Normalise(rotation)); });
}

void NetworkTruck::SyncToNetworkedVariables(bool sync) {
    if (!Network()) return Log::Warning("[MP][NetworkTruck][SyncToNetworkedVariables] Invalid network state for " + Name());
    if (driverPlayerRef.Get() == LocalPlayer()) return;
    syncToNetworkedCarController = syncToNetworkedRigidbody = syncToNetworkedTransform = sync;
    SetKinematic(false);
}

void NetworkTruck::SyncTruck(bool sync) {
    if (driverPlayerRef.Get() == LocalPlayer()) return;
    SyncToNetworkedVariables(sync);
    SetKinematic(!sync);
    if (!carController->isInit) return;
    for (const auto& wheel : carController->allWheels)
        if (wheel) wheel->SetEnabled(sync);
}

// Until it is initialised it has no joints, and must be held.
void NetworkTruck::SetKinematic(bool kinematic) {
    if (rigidBody_) rigidBody_->SetKinematic(kinematic || !carController->isInit);
}

void NetworkTruck::ClearForces() {
    if (rigidBody_ && !rigidBody_->Kinematic()) rigidBody_->SetVelocity({}), rigidBody_->SetSpin({});
}

void NetworkTruck::Respawn() { carController->Respawn(true); }

}  // namespace game
