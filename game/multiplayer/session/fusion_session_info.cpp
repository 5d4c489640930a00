#include "game/multiplayer/session/fusion_session_info.h"

#include <fmt/format.h>
#include <set>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

static const StartupHook hook{Startup::Earliest, [] { UIPause::goesOn = [] { return !!FusionSessionInfo::Current(); }; }};

FusionSessionInfo* FusionSessionInfo::Current() {
    FusionSessionInfo* const info = FusionUtility::instance ? FusionUtility::instance->fusionSessionInfo.Get() : nullptr;
    return info && info->Network() ? info : nullptr;
}

void FusionSessionInfo::OnSpawned() {
    if (Current()) return Log::Warning("[MP][FusionSessionInfo] The session has one already");
    FusionUtility& hub = *FusionUtility::instance;
    hub.fusionSessionInfo = this;
    GetTransform().SetParent(&hub.GetTransform(), Keep::World);
    GetObject().SetName("FusionSessionInfo");
    NetworkEntity::onInitialized.Add(this, &FusionSessionInfo::State_UpdateActivePlayerCount);
    NetworkEntity::onDeinitialized.Add(this, &FusionSessionInfo::State_UpdateActivePlayerCount);
    StartRoutine(Beat());
}

// ---- Properties

static void Warn(std::string_view source, std::string_view what) {
    Log::Warning(fmt::format("[MP][FusionSessionInfo][{}] {}", source, what));
}

const SessionProperty* FusionSessionInfo::TryGetSessionProperty(Runner runner, std::string_view key,
                                                                std::string_view source) {
    static std::set<std::string> s_warnedSessionKeys;
    const SessionInfo* const info = runner ? runner->Info() : nullptr;
    if (info)
        if (const auto found = info->properties.find(key); found != info->properties.end()) return &found->second;
    if (s_warnedSessionKeys.emplace(key).second)
        Warn(source,
             fmt::format("{} '{}'", info ? "Missing session property" : "Session information is not available for", key));
    return nullptr;
}

std::optional<std::string> FusionSessionInfo::TryGetSessionString(Runner runner, std::string_view key,
                                                                  std::string_view source) {
    const SessionProperty* const property = TryGetSessionProperty(runner, key, source);
    if (property && !property->Text().empty()) return property->Text();
    if (property) Warn(source, fmt::format("Session property '{}' is empty", key));
    return {};
}

std::optional<int> FusionSessionInfo::TryGetSessionInt(Runner runner, std::string_view key, std::string_view source) {
    const SessionProperty* const property = TryGetSessionProperty(runner, key, source);
    if (property && !property->Int())
        Warn(source, fmt::format("Session property '{}' is not an int: {}", key, property->Text()));
    return property ? property->Int() : std::nullopt;
}

bool FusionSessionInfo::AllowsJoinInProgress() const {
    return TryGetSessionString(FusionUtility::Runner(), "GameModeKey", "AllowsJoinInProgress") == "freeroam";
}

int FusionSessionInfo::GetSessionMaxPlayersOrDefault() const {
    const Runner runner = FusionUtility::Runner();
    if (const auto most = TryGetSessionInt(runner, "MaxPlayers")) return *most;
    Log::Warning("[MP][FusionSessionInfo] Missing MaxPlayers session property. Falling back to active player capacity.");
    return int(std::max(runner ? runner->Players().size() : 0, NetworkEntity::Players().size()));
}

// ---- The stage of the session, and whether others may join

bool FusionSessionInfo::CanWriteSessionState() const { return IsMine() && Network()->Session().Info(); }

bool FusionSessionInfo::IsWaitingForPlayers() const {
    const SessionInfo* const info = Network()->Session().Info();
    return (Stage() == MultiplayerStage::None || Stage() == MultiplayerStage::Room) && info && info->open;
}

void FusionSessionInfo::SetStage(MultiplayerStage stage) {
    if (CanWriteSessionState()) netStage_ = stage;
}

void FusionSessionInfo::ManageSessionStatus(std::string_view status) {
    if (!CanWriteSessionState()) return;
    NetworkSession& runner = Network()->Session();
    // Counts players, not their objects: those who have left a match keep no seat, though their objects stay until all are
    // back in the room.
    if (status == "NONE") runner.SetOpen(std::ssize(runner.Players()) < GetSessionMaxPlayersOrDefault());
    else if (status == "OPEN" || status == "CLOSED") runner.SetOpen(status == "OPEN");
    else Log::Error("Invalid Session Status");
}

void FusionSessionInfo::State_UpdateActivePlayerCount(NetworkId) {
    const int count = int(NetworkEntity::Players().size());
    if (!CanWriteSessionState() || std::exchange(publishedActivePlayers_, count) == count) return;
    Network()->Session().SetProperties({{"ActivePlayers", count}});
    if (IsInGame() && AllowsJoinInProgress()) ManageSessionStatus("NONE");
}

void FusionSessionInfo::PrepareMatchStart() {
    ManageSessionStatus(AllowsJoinInProgress() ? "NONE" : "CLOSED");
    FusionUtility::instance->startGameEntityCount = int(std::ranges::count_if(
        NetworkEntity::Players(), [](const NetworkPlayer* player) { return bool(player->InputAuth()); }));
}

void FusionSessionInfo::ResetRoomState() {
    ManageSessionStatus("NONE");
    MarkReturnedToRoom();
    despawnTrucksOnOwnerChanged = despawnPlayersOnOwnerChanged = true;
    DespawnObjectsLeftBehind();
    FusionUtility::instance->startGameEntityCount = 0;
}

// Removes what this player has inherited from those who have left, and bots of an earlier host. Trucks go first, since they are
// found through their players. A player who lost the line and came back inherits an old object of their own, too. Each peer does
// it, since whoever was host when somebody left may have lost that role, and nobody else can remove what they hold. Players who
// came back would be there twice, and everybody would wait for the second one's truck.
void FusionSessionInfo::DespawnObjectsLeftBehind() const {
    NetworkSession* const runner = FusionUtility::Runner();
    if (!runner) return;
    for (const NetworkTruck* truck : NetworkEntity::GetTrucks())
        if (truck->IsMine() && !truck->IsOwnedByLocalPlayer()) runner->Despawn(*truck->Network());
    for (const NetworkBot* bot : NetworkEntity::Bots())
        if (bot->IsMine()) runner->Despawn(*bot->Network());
    for (const NetworkPlayer* player : NetworkEntity::Players())
        if (player->IsMine() && player != NetworkPlayer::local.Get()) runner->Despawn(*player->Network());
}

void FusionSessionInfo::Describe(Type<FusionSessionInfo>& t) {
    t.Name("MultiplayerFusion.FusionSessionInfo").Base<NetworkBehaviour>();
}

}  // namespace game
