#include "game/multiplayer/session/fusion_utility.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/player_text.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/online/backend/account.h"

using namespace engine;
using namespace game;

namespace game {

static constexpr std::string_view MULTIPLAYER_DEBUG_KEY = "MULTIPLAYER_DEBUG";

FusionUtility& FusionUtility::Open() {
    if (!instance) Instantiate(*Assets::Load<SceneObject>("Multiplayer/Hub"));
    return *instance;
}

void FusionUtility::OnAwake() {
    // a second one goes at once, before its launcher awakes
    if (instance) return GetObject().SetActive(false), Destroy(&GetObject());
    instance = this;
    GetObject().KeepAcrossLoads();
}

NetworkSession* FusionUtility::Runner() {
    return instance && instance->fusionLauncher ? instance->fusionLauncher->networkRunner.Get() : nullptr;
}

std::string FusionUtility::LocalObjectId() {
    const auto user = ParseAccountAPI::User();
    return user ? user->Id() : "";
}

bool FusionUtility::IsDebugMode() { return Preferences::Int(MULTIPLAYER_DEBUG_KEY) != 0; }
void FusionUtility::SetDebugMode(bool on) { Preferences::Set(MULTIPLAYER_DEBUG_KEY, int(on)); }

// ---- Participants

NetworkPlayer& FusionUtility::SpawnNetworkPlayer() const {
    NetworkSession& runner = *fusionLauncher->networkRunner;
    return *runner.Spawn(*networkPlayerPrefab_, {}, {}, runner.Local()).Get<NetworkPlayer>();
}

NetworkBot& FusionUtility::SpawnNetworkBot() const {
    return *fusionLauncher->networkRunner->Spawn(*networkBotPrefab_).Get<NetworkBot>();
}

void FusionUtility::DespawnTruck(NetworkEntity& entity) const {
    const std::string name = entity.username.Get().Text();
    const NetworkTruck* const truck = entity.Truck();
    if (!truck) return Log::Info(fmt::format("[MP] {0} has no truck object", name));
    Log::Info(fmt::format("[MP] Despawning truck of {0}", name));
    if (NetworkSession* const runner = Runner()) runner->Despawn(*truck->Network());  // none: the session ends, and all go
    entity.truckObject = NetworkId();
    Log::Info(fmt::format("Despawned truck of: {0}", name));
}

void FusionUtility::InitializeSelectiveTruckEngines(std::span<const NetworkId> entities) {
    Log::Info(fmt::format("[MP][FusionUtility][InitializeSelectiveTruckEngines()] {0}", NetworkEntity::GetTrucks().size()));
    for (const Ref<NetworkEntity>& entity : NetworkEntity::entities) {
        const NetworkTruck* const truck = entity->Truck();
        TruckEngine* const sound = truck ? truck->carController->engine.Get() : nullptr;
        if (sound) std::ranges::count(entities, entity->entityId) ? sound->Initialise() : sound->Deinitialise();
    }
}

// ---- Large records

static bool Fits(Span payload) {
    return !payload.empty() && payload.size() + ReliablePayload::ReliablePayloadHeaderSize <= ReliableDataBlock::kLargestSet;
}

bool FusionUtility::BroadcastReliablePayload(const NetworkBehaviour& sender, int revision, Span payload,
                                             ReliableDataType type) {
    if (!sender.Network() || !Fits(payload) || !Runner()) return false;
    instance->fusionLauncher->SendReliableDataSetToAll(WrapReliablePayload(sender.Network()->Id(), revision, payload), type);
    return true;
}

bool FusionUtility::SendReliablePayloadTo(const NetworkBehaviour& sender, PlayerRef to, int revision, Span payload,
                                          ReliableDataType type) {
    if (!sender.Network() || !to || !Fits(payload) || !Runner()) return false;
    instance->fusionLauncher->SendReliableDataSet(to, WrapReliablePayload(sender.Network()->Id(), revision, payload), type);
    return true;
}

void FusionUtility::Describe(Type<FusionUtility>& t) {
    t.Name("MultiplayerFusion.FusionUtility").Base<Behaviour>();
    t.Field("_fusionLauncher", &FusionUtility::fusionLauncher);
    t.Field("m_networkPlayerPrefab", &FusionUtility::networkPlayerPrefab_);
    t.Field("m_networkBotPrefab", &FusionUtility::networkBotPrefab_);
}

}  // namespace game
