#include "game/multiplayer/truck/network_truck.h"

#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/multiplayer/entities/network_entity.h"
#include "game/multiplayer/session/fusion_session_info.h"

using namespace engine;

namespace MultiplayerFusion {

game::CarController* NetworkTruck::LocalCarController() { return Local ? Local->CarController.Get() : nullptr; }

void NetworkTruck::ResetState() {
    Local = nullptr;
    OnTruckSpawnedAction.RemoveAll(), OnTruckDespawningAction.RemoveAll();
    OnTruckInitializedAction.RemoveAll(), OnTruckDespawnedAction.RemoveAll();
    OnStateAuthorityChangedAction.RemoveAll();
    ForgetPayloads();
}

PlayerRef NetworkTruck::LocalPlayer() const { return Network()->Session().Local(); }

bool NetworkTruck::IsDrivenByLocalPlayer() const {
    const NetworkEntity* const driver = NetworkEntity::GetEntity(DriverEntityId);
    return DriverPlayerRef.Get() == LocalPlayer() && driver && driver->IsMine();
}

// Also a bot's, and one that was left behind: neither may move the player's camera or sound like his own.
void NetworkTruck::UpdateRemoteProxy() {
    CarController->IsRemoteProxy = !(m_spawnTruckAsset && IsOwnedByLocalPlayer()) && !IsDrivenByLocalPlayer();
}

void NetworkTruck::OnSpawned() {
    CarController = Get<game::CarController>();
    rigidBody = Get<Body>();
    // It has no joints until it is initialised, and would fall apart.
    for (Body* body : GetAll<Body>(Where::Below)) body->SetKinematic(true);

    if (IsMine() && !OwnerPlayerRef.Get()) OwnerPlayerRef = Network()->InputAuthority();
    if (IsMine() && !DriverPlayerRef.Get()) DriverPlayerRef = OwnerPlayerRef, DriverEntityId = OwnerEntityId;
    const NetworkEntity* const owner = NetworkEntity::GetEntity(OwnerEntityId);
    if (!IsMine() && Network()->InputAuthority() == LocalPlayer() && owner && owner->IsMine()) Network()->RequestAuthority();
    // A latecomer is told where it was spawned, which may be long ago.
    if (!IsMine()) CarController->MoveTo(networkPosition, Normalise(networkRotation.Get()));
    m_lastSeenTeleportTick = TeleportTick;
    m_spawned = true;
    RefreshLocalDriverReference();
    BeginBuilding();
}

void NetworkTruck::OnPhysics() {
    if (!m_spawned) return;
    RefreshLocalDriverReference();
    EnsureRemoteSimulation();
    SyncCarControllerVariables();
    if (IsMine()) return PublishMotion();
    FollowMotion();
    RequestSpawnPayload();
}

void NetworkTruck::OnAuthorityChanged() {
    follower.ResetSnapshotBuffer();
    if (IsTruckBuilt()) SyncDamageAuthority();
    const FusionSessionInfo* const session = FusionSessionInfo::Current();
    if (!session) return;
    if (IsMine() && !IsOwnedByLocalPlayer() && !session->IsInGame() && session->despawnTrucksOnOwnerChanged)
        return Network()->Session().Despawn(*Network());
    if (IsMine()) BroadcastSpawnPayload();
    OnStateAuthorityChangedAction.Raise();
}

void NetworkTruck::OnDespawned(bool stillConnected) {
    OnTruckDespawningAction.Raise(*this);
    m_spawned = false;
    CancelCalls();
    fireAction.reset();
    if (Local == this) Local = nullptr;
    damageHooks.clear();
    SaveDamage();
    CarController->DeInitialise();
    NetworkEntity* const owner = NetworkEntity::GetEntity(OwnerEntityId);
    if (owner && owner->IsMine() && owner->TruckObject.Get() == Network()->Id()) owner->TruckObject = NetworkId();
    if (stillConnected) OnTruckDespawnedAction.Raise(OwnerPlayerRef);
}

void NetworkTruck::Describe(Type<NetworkTruck>& t) { t.Name("MultiplayerFusion.NetworkTruck").Base<NetworkBehaviour>(); }

}  // namespace MultiplayerFusion
