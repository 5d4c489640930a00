#include "game/multiplayer/truck/network_truck.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_session_info.h"

using namespace engine;

namespace game {

game::TruckRoot* NetworkTruck::LocalCarController() { return local ? local->carController.Get() : nullptr; }

void NetworkTruck::ResetState() {
    local = nullptr;
    onTruckSpawnedAction.RemoveAll(), onTruckDespawningAction.RemoveAll();
    onTruckInitializedAction.RemoveAll(), onTruckDespawnedAction.RemoveAll();
    onStateAuthorityChangedAction.RemoveAll();
    ForgetPayloads();
}

PlayerRef NetworkTruck::LocalPlayer() const { return Network()->Session().Local(); }

// Whether the relay says that this truck belongs to the player, or the host has lent it to them. What other players say
// doesn't count, or anybody could replace the player's truck.
bool NetworkTruck::IsDrivenByLocalPlayer() const {
    const bool isLent = !IsMine() && Network()->StateAuthority() == Network()->Session().Master();
    if (!isLent && Network()->InputAuthority() != LocalPlayer()) return false;
    const NetworkEntity* const driver = NetworkEntity::GetEntity(driverEntityId);
    return driverPlayerRef.Get() == LocalPlayer() && driver && driver->IsMine();
}

// Trucks of bots and trucks that players have left behind count as others' too: they must not move the player's camera or
// sound like the player's own.
void NetworkTruck::UpdateRemoteProxy() {
    carController->isRemoteProxy = !(spawnTruckAsset_ && IsOwnedByLocalPlayer()) && !IsDrivenByLocalPlayer();
}

bool NetworkTruck::IsSuperseded() const {
    const PlayerRef owner = ownerPlayerRef;
    const NetworkPlayer* const player = owner ? NetworkPlayer::GetPlayer(owner) : nullptr;
    const bool hasAnother = player && player->Truck() && player->Truck() != this;
    return owner && (hasAnother || !NetworkEntity::GetEntity(ownerEntityId));
}

void NetworkTruck::OnSpawned() {
    carController = Get<game::TruckRoot>();
    rigidBody_ = Get<Body>();
    // Held until it is initialised: it has no joints before that, and would fall apart.
    for (Body* body : GetAll<Body>(Where::Below)) body->SetKinematic(true);

    if (IsMine() && !ownerPlayerRef.Get()) ownerPlayerRef = Network()->InputAuthority();
    if (IsMine() && !driverPlayerRef.Get()) driverPlayerRef = ownerPlayerRef, driverEntityId = ownerEntityId;
    const NetworkEntity* const owner = NetworkEntity::GetEntity(ownerEntityId);
    const PlayerRef player = Network()->InputAuthority();  // nobody: it is a bot's
    if (!IsMine() && (!player || player == LocalPlayer()) && owner && owner->IsMine()) Network()->RequestAuthority();
    // Latecomers are told where the truck was spawned, which may be long ago, so it moves to where it is now.
    if (!IsMine()) carController->MoveTo(networkPosition, Normalise(networkRotation.Get()));
    lastSeenTeleportTick_ = teleportTick;
    spawned_ = true;
    RefreshLocalDriverReference();
    BeginBuilding();
}

// Players who are placed at the same time can't know where the others will stand, and who comes back may find their place taken.
// So for a moment after it was placed, a truck makes way for those that were there before, and for those with a lower number.
static bool MustMakeWay(const NetworkTruck& own) {
    constexpr double kMoment = 2;  // seconds
    constexpr float kNear = 10;    // metres
    // m/s: slower trucks stand; two new ones in the same place push each other apart faster than that
    constexpr float kStands = 0.5f, kPushed = 5;
    const auto isNew = [](const NetworkTruck& truck) {
        return Time::Now() - truck.carController->placement->placedAt < kMoment;
    };
    const auto stands = [&](const NetworkTruck& truck) {
        return Length(truck.networkVelocity) < (isNew(truck) ? kPushed : kStands);
    };
    if (!own.IsTruckBuilt() || !isNew(own) || !stands(own)) return false;
    return std::ranges::any_of(NetworkEntity::GetTrucks(), [&](const NetworkTruck* other) {
        return other != &own && other->IsTruckBuilt() && stands(*other) &&
               (!isNew(*other) || other->Network()->Id().raw < own.Network()->Id().raw) &&
               Distance(other->GetTransform().Position(), own.GetTransform().Position()) < kNear;
    });
}

void NetworkTruck::OnPhysics() {
    if (!spawned_) return;
    RefreshLocalDriverReference();
    EnsureRemoteSimulation();
    SyncCarControllerVariables();
    if (IsMine() && MustMakeWay(*this) && carController->placement->StepAside()) teleportTick = teleportTick + 1;
    if (IsMine()) return PublishMotion();
    FollowMotion();
    RequestSpawnPayload();
}

void NetworkTruck::OnAuthorityChanged() {
    follower_.ResetSnapshotBuffer();
    if (IsTruckBuilt()) SyncDamageAuthority();
    const FusionSessionInfo* const session = FusionSessionInfo::Current();
    if (!session) return;
    if (IsMine() && !IsOwnedByLocalPlayer() && !session->IsInGame() && session->despawnTrucksOnOwnerChanged)
        return Network()->Session().Despawn(*Network());
    if (IsMine()) BroadcastSpawnPayload();
    onStateAuthorityChangedAction.Raise();
}

void NetworkTruck::OnDespawned(bool stillConnected) {
    onTruckDespawningAction.Raise(*this);
    spawned_ = false;
    CancelCalls();
    fireAction_.reset();
    if (local == this) local = nullptr;
    damageHooks_.clear();
    SaveDamage();
    carController->DeInitialise();
    NetworkEntity* const owner = NetworkEntity::GetEntity(ownerEntityId);
    if (owner && owner->IsMine() && owner->truckObject.Get() == Network()->Id()) owner->truckObject = NetworkId();
    if (stillConnected) onTruckDespawnedAction.Raise(ownerPlayerRef);
}

void NetworkTruck::Describe(Type<NetworkTruck>& t) { t.Name("MultiplayerFusion.NetworkTruck").Base<NetworkBehaviour>(); }

}  // namespace game
