#include "game/multiplayer/entities/network_entity.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/util/engine_id.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

template <class Kind> List<Kind*> AllOfKind() {
    List<Kind*> found;
    for (const Ref<NetworkEntity>& entity : NetworkEntity::entities)
        if (auto* const one = dynamic_cast<Kind*>(entity.Get())) found.push_back(one);
    return found;
}

const SceneObject* ChassisOf(const TruckAsset& truck) { return Assets::Load<SceneObject>("Chassis/" + truck.chassis); }

}  // namespace

// ---- All participants

List<NetworkPlayer*> NetworkEntity::Players() { return AllOfKind<NetworkPlayer>(); }
List<NetworkBot*> NetworkEntity::Bots() { return AllOfKind<NetworkBot>(); }

List<NetworkTruck*> NetworkEntity::GetTrucks() {
    List<NetworkTruck*> trucks;
    for (const NetworkEntity* entity : AllOfKind<NetworkEntity>())
        if (NetworkTruck* const truck = entity->Truck()) trucks.push_back(truck);
    return trucks;
}

NetworkEntity* NetworkEntity::GetEntity(NetworkId id) {
    const auto found = std::ranges::find_if(entities, [&](const auto& entity) { return entity && entity->entityId == id; });
    return found == entities.end() ? nullptr : found->Get();
}

std::string NetworkEntity::KnownNameOr(const NetworkEntity* entity, std::string_view fallback) {
    const std::string name = entity ? entity->KnownName().Text() : "";
    return name.empty() ? std::string(fallback) : name;
}

std::string NetworkEntity::DisplayNameOr(const NetworkEntity* entity, std::string_view fallback) {
    const std::string name = DisplayName(KnownNameOr(entity, ""));
    return name.empty() ? std::string(fallback) : name;
}

std::string NetworkEntity::DisplayName(std::string_view known) {
    const bool isOwn = NetworkPlayer::local && NetworkPlayer::local->KnownName() == NetText<32>(known);
    return known.empty() || isOwn || OnlineChat::IsAllowed() ? std::string(known)
                                                             : EngineID::PlayerNameOf("name " + std::string(known));
}

// ---- Beginning and end

void NetworkEntity::OnSpawned() {
    entityId = Network()->Id();
    entities.insert(std::ranges::upper_bound(entities, entityId, {}, [](const auto& entity) { return entity->entityId; }),
                    this);
    GetObject().SetName(fmt::format("{0} [Input: {1}]{2}",
                                    dynamic_cast<NetworkPlayer*>(this) ? "NetworkPlayer" : "NetworkAI", InputAuth().number,
                                    entityId.raw));
    GetTransform().SetParent(&FusionUtility::instance->GetTransform(), Keep::World);
    Initialize();
    onInitialized.Raise(entityId);
}

void NetworkEntity::OnDespawned(bool stillConnected) {
    std::erase(entities, this);
    Deinitialize(stillConnected);
}

// ---- Its truck

// A stranger may write any id: only a truck that names them in turn is theirs.
NetworkTruck* NetworkEntity::Truck() const {
    const NetworkObject* const object = Network() ? Network()->Session().Find(truckObject) : nullptr;
    NetworkTruck* const truck = object ? object->Get<NetworkTruck>() : nullptr;
    return truck && truck->Network() && truck->ownerEntityId.Get() == entityId ? truck : nullptr;
}

void NetworkEntity::SetTruckAsset(const TruckAsset& truck) {
    currentTruckAsset_ = &truck;
    if (Database::profile) Database::profile->truck = truck.oid;
}

const TruckAsset* NetworkEntity::ResolveCurrentTruckAsset() {
    if (!currentTruckAsset_ && Database::profile) currentTruckAsset_ = Database::Truck(Database::profile->truck);
    if (!currentTruckAsset_) currentTruckAsset_ = Database::Truck(1);
    return currentTruckAsset_;
}

void NetworkEntity::SpawnTruck(Vec3 position, Quat rotation, const TruckAsset* truck) {
    if (!Truck()) return Spawn(position, rotation, truck ? truck : ResolveCurrentTruckAsset());
    Log::Warning(
        fmt::format("[MP][NetworkEntity][SpawnTruck] Ignored duplicate truck spawn for {0}. Use ReplaceTruck for "
                    "intentional replacement.",
                    username.Get().Text()));
}

void NetworkEntity::SpawnTruck(const Transform& spawnPoint) {
    const SceneObject* const chassis = ResolveCurrentTruckAsset() ? ChassisOf(*currentTruckAsset_) : nullptr;
    const Transform* const base = chassis ? chassis->GetTransform().Find("Base") : nullptr;
    const float below = base ? (spawnPoint.Rotation() * base->LocalPosition()).y : 0;
    SpawnTruck(spawnPoint.Position() - Vec3::Up() * below, spawnPoint.Rotation());
}

void NetworkEntity::SpawnTruck(const Transform& spawnPoint, int truckOID) {
    const TruckAsset* const truck = Database::Truck(truckOID);
    if (!truck) Log::Warning(fmt::format("[MP] Truck OID {0} not found, falling back to default", truckOID));
    SpawnTruck(spawnPoint.Position(), spawnPoint.Rotation(), truck ? truck : Database::Truck(1));
}

void NetworkEntity::ReplaceTruck(Vec3 position, Quat rotation) {
    const Ref<NetworkTruck> old = Truck();
    Spawn(position, rotation, ResolveCurrentTruckAsset());
    if (!old || old == Truck()) return;
    if (old->IsMine()) return Network()->Session().Despawn(*old->Network());
    Log::Warning(
        fmt::format("[MP][NetworkEntity][ReplaceTruck] Previous truck for {0} could not be despawned locally because this "
                    "peer lacks state authority",
                    username.Get().Text()));
}

void NetworkEntity::Spawn(Vec3 position, Quat rotation, const TruckAsset* truck) {
    if (!truck) return Log::Error("[MP][NetworkEntity][SpawnTruck] Cannot spawn null truck asset");
    currentTruckAsset_ = truck;
    const SceneObject* const chassis = ChassisOf(*truck);
    if (!chassis || !chassis->Get<NetworkTruck>())
        return Log::Error("[MP][NetworkEntity][SpawnTruck] There is no networked template Chassis/" + truck->chassis);
    try {
        Network()->Session().Spawn(*chassis, position, rotation, InputAuth(), [&](NetworkObject& object) {
            truckObject = object.Id();
            NetworkTruck& spawned = *object.Get<NetworkTruck>();
            spawned.PrepareSpawn(*this, *truck, ++truckSpawnRevision_);
            spawned.SeedNetworkPose(position, rotation);
        });
    } catch (const Error&) {
        Log::Exception(std::current_exception(), this);
    }
}

void NetworkEntity::Describe(Type<NetworkEntity>& t) { t.Name("MultiplayerFusion.NetworkEntity").Base<NetworkBehaviour>(); }

}  // namespace game
