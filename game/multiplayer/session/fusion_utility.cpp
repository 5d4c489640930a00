#include "game/multiplayer/session/fusion_utility.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/authority.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/player_text.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/online/backend/account.h"

using namespace engine;
using namespace game;

namespace MultiplayerFusion {

static constexpr std::string_view MULTIPLAYER_DEBUG_KEY = "MULTIPLAYER_DEBUG";

FusionUtility& FusionUtility::Open() {
    if (!Instance) Instantiate(*Assets::Load<SceneObject>("Multiplayer/Hub"));
    return *Instance;
}

void FusionUtility::OnAwake() {
    if (Instance) return GetObject().SetActive(false), Destroy(&GetObject());  // before its launcher wakes
    Instance = this;
    GetObject().KeepAcrossLoads();
}

NetworkSession* FusionUtility::Runner() {
    return Instance && Instance->FusionLauncher ? Instance->FusionLauncher->networkRunner.Get() : nullptr;
}

std::string FusionUtility::LocalObjectId() {
    const auto user = ParseAccountAPI::User();
    return user ? user->Id() : "";
}

bool FusionUtility::IsDebugMode() { return Preferences::Int(MULTIPLAYER_DEBUG_KEY) != 0; }
void FusionUtility::SetDebugMode(bool on) { Preferences::Set(MULTIPLAYER_DEBUG_KEY, int(on)); }

void FusionUtility::RegisterNetworkSystem(NetworkObject& system, bool add) {
    if (SSAHandler) return SSAHandler->ModifyNetworkSystemsList(system, add);
    if (!add) std::erase(m_pendingNetworkSystems, &system);
    else if (std::ranges::count(m_pendingNetworkSystems, Ref(&system)) == 0) m_pendingNetworkSystems.push_back(&system);
}

void FusionUtility::SetSSAHandler(SystemsStateAuthorityHandler* handler) {
    SSAHandler = handler;
    if (!handler) return;
    for (const auto& system : std::exchange(m_pendingNetworkSystems, {}))
        if (system) handler->ModifyNetworkSystemsList(*system, true);
}

// ---- Participants

NetworkPlayer& FusionUtility::SpawnNetworkPlayer() const {
    NetworkSession& runner = *FusionLauncher->networkRunner;
    return *runner.Spawn(*m_networkPlayerPrefab, {}, {}, runner.Local()).Get<NetworkPlayer>();
}

NetworkBot& FusionUtility::SpawnNetworkBot() const {
    return *FusionLauncher->networkRunner->Spawn(*m_networkBotPrefab).Get<NetworkBot>();
}

void FusionUtility::DespawnNetworkBot(const NetworkBot& bot) const {
    if (bot.Network()) FusionLauncher->networkRunner->Despawn(*bot.Network());
}

void FusionUtility::DespawnTruck(NetworkEntity& entity) const {
    const std::string name = entity.Username.Get().Text();
    const NetworkTruck* const truck = entity.Truck();
    if (!truck) return Log::Info(fmt::format("[MP] {0} has no truck object", name));
    Log::Info(fmt::format("[MP] Despawning truck of {0}", name));
    FusionLauncher->networkRunner->Despawn(*truck->Network());
    entity.TruckObject = NetworkId();
    Log::Info(fmt::format("Despawned truck of: {0}", name));
}

NetworkPlayer* FusionUtility::GetNetworkPlayer(PlayerRef player) const {
    if (const NetworkObject* object = FusionLauncher->networkRunner->PlayerObject(player))
        return object->Get<NetworkPlayer>();
    Log::Warning("[MP] Network Player Object not found");
    return nullptr;
}

void FusionUtility::InitializeSelectiveTruckEngines(std::span<const NetworkId> entities) {
    Log::Info(fmt::format("[MP][FusionUtility][InitializeSelectiveTruckEngines()] {0}", NetworkEntity::GetTrucks().size()));
    for (const Ref<NetworkEntity>& entity : NetworkEntity::Entities) {
        const NetworkTruck* const truck = entity->Truck();
        TruckEngine* const sound = truck ? truck->CarController->engine.Get() : nullptr;
        if (sound) std::ranges::count(entities, entity->EntityId) ? sound->Initialise() : sound->Deinitialise();
    }
}

// ---- Large records

bool FusionUtility::BroadcastReliablePayload(const NetworkBehaviour& sender, int revision, Span payload,
                                             ReliableDataType type) {
    if (!sender.Network() || payload.empty() || !Runner()) return false;
    Instance->FusionLauncher->SendReliableDataSetToAll(WrapReliablePayload(sender.Network()->Id(), revision, payload), type);
    return true;
}

bool FusionUtility::SendReliablePayloadTo(const NetworkBehaviour& sender, PlayerRef to, int revision, Span payload,
                                          ReliableDataType type) {
    if (!sender.Network() || !to || payload.empty() || !Runner()) return false;
    Instance->FusionLauncher->SendReliableDataSet(to, WrapReliablePayload(sender.Network()->Id(), revision, payload), type);
    return true;
}

void FusionUtility::Describe(Type<FusionUtility>& t) {
    t.Name("MultiplayerFusion.FusionUtility").Base<Behaviour>();
    t.Field("_fusionLauncher", &FusionUtility::FusionLauncher);
    t.Field("m_networkPlayerPrefab", &FusionUtility::m_networkPlayerPrefab);
    t.Field("m_networkBotPrefab", &FusionUtility::m_networkBotPrefab);
}

}  // namespace MultiplayerFusion
