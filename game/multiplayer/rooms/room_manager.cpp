#include "game/multiplayer/rooms/room_manager.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/krb_analytics.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/moderation/moderation.h"
#include "game/multiplayer/rooms/gamemodes.h"
#include "game/multiplayer/rooms/match_runner.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/session/join_codes.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/online/backend/account.h"
#include "game/shell/services/game_config.h"

using namespace engine;

namespace game {

static constexpr int kCountdown = 3, kFewest = 2;

// ---- Coming in

void MultiplayerRoomManager::OnSpawned() {
    if (FusionSessionInfo* const info = FusionSessionInfo::Current()) info->ResetRoomState();
    isAfterMatch_ = bool(NetworkPlayer::local);
    if (isAfterMatch_) NetworkPlayer::local->TellAccount();
    else FusionUtility::instance->SpawnNetworkPlayer();
    signedIn_ = ParseAccountAPI::OnLogin.Add([] {
        if (NetworkPlayer* const own = NetworkPlayer::local.Get(); own && own->Network()) own->TellAccount();
    });
    MultiplayerSpinner::CloseSpinner();
    const List<PlayerRef> here = Network()->Session().Players();
    known_.assign(here.begin(), here.end());
    truckBuilt_ = NetworkTruck::onTruckSpawnedAction.Add([this](NetworkTruck& truck) { Announce(truck); });
    switchedOff_ = GameConfig::OnFeaturesChanged.Add([this] { LeaveIfGamemodeLocked(); });
    // a frame later, since the session is still creating its objects
    Call(&MultiplayerRoomManager::LeaveIfGamemodeLocked, 0);
    // Links the session to the testers' service; the host has done it for the others.
    KrbMultiplayer::EnsureLinked(
        {SessionText("SessionName"), IsMine(), SessionText("Region"), SessionText("JoinCode"), SessionText("GameModeKey")});
}

// Leaves if the backend has switched the mode off while players were waiting.
void MultiplayerRoomManager::LeaveIfGamemodeLocked() {
    if (!Network() || FusionGamemodes::Get(SessionText("GameModeKey")).IsUnlocked()) return;
    DialogUtil::ShowInfoDialog(
        {"menu_multiplayer_mode_unavailable", "This game mode isn't available on your account right now."});
    MultiplayerSpinner::LeaveSession();
}

void MultiplayerRoomManager::Say(std::string message) {
    onSystemMessage.Raise(Language::GetTranslation(LanguageKey::FromData(message)));
}

// Tells those who were here before about the new player.
void MultiplayerRoomManager::Announce(const NetworkTruck& truck) {
    const PlayerRef owner = truck.ownerPlayerRef;
    if (!Network() || !owner || owner == Network()->Session().Local()) return;
    if (std::ranges::count(known_, owner)) return;
    known_.push_back(owner);
    const std::string name = NetworkEntity::DisplayNameOr(NetworkPlayer::GetPlayer(owner), truck.truckName);
    onSystemMessage.Raise(Language::GetTranslation(LanguageKey("mp_player_joining", "{0} is joining...").With(name)));
    const auto looks = truck.TryGetCachedSpawnPayload();
    if (looks && !looks->liveryEventObjectId.empty())
        onSystemMessage.Raise(Language::GetTranslation(
            LanguageKey("mp_player_custom_livery", "{0} has a custom livery! Tap/click their truck to view it up close.")
                .With(name)));
}

void MultiplayerRoomManager::OnDestroy() {
    if (current == this) current = nullptr;
}

void MultiplayerRoomManager::SpawnRunner() {
    if (MatchRunner::current) return;
    const MultiplayerGamemodeData& mode = FusionGamemodes::Get(SessionText("GameModeKey"));
    NetworkSession& session = Network()->Session();
    session.Spawn(*Assets::Load<SceneObject>(mode.runner), {}, {}, session.Local());
}

void MultiplayerRoomManager::OnUpdate() {
    if (!Network()) return;
    const List<PlayerRef> players = Network()->Session().Players();
    // these numbers will be given to other players
    std::erase_if(known_, [&](PlayerRef one) { return !std::ranges::count(players, one); });
    StandOnOwnSlot();
    if (!IsMine()) return;
    AssignWaitroomSlots();
    SpawnRunner();
    if (netStartTick_) WatchCountdown();
    else HostUpdate();
}

// ---- Places

// Gives each player a place. The first places are in the middle of the picture, so when somebody leaves, the others move up,
// and new players stand behind them.
void MultiplayerRoomManager::AssignWaitroomSlots() {
    const List<PlayerRef> players = Network()->Session().Players();
    std::array<PlayerRef, MaxWaitroomSlots> row{};
    auto end = row.begin();
    for (int slot = 0; slot < netSlots_.size(); slot++)
        if (const PlayerRef one = netSlots_[slot]; one && std::ranges::count(players, one)) *end++ = one;
    for (const PlayerRef player : players)
        if (end != row.end() && std::find(row.begin(), end, player) == end) *end++ = player;
    for (int slot = 0; slot < netSlots_.size(); slot++)
        if (netSlots_[slot] != row[std::size_t(slot)]) netSlots_.Set(slot, row[std::size_t(slot)]);
}

// Moves only this peer's truck; each peer places its own.
void MultiplayerRoomManager::StandOnOwnSlot() {
    NetworkPlayer* const own = NetworkPlayer::local.Get();
    const Transform* const place = PlaceOf(Network()->Session().Local());
    if (!own || !own->Network() || !place) return;
    NetworkTruck* const truck = own->Truck();
    if (truck && (place == takenPlace_ || !truck->IsTruckBuilt())) return;
    takenPlace_ = place;
    if (!truck) own->SpawnTruck(*place);
    else truck->MoveViaController(place->Position() + Vec3::Up(), place->Rotation(), false, true);
}

const Transform* MultiplayerRoomManager::PlaceOf(PlayerRef player) const {
    for (int slot = 0; Network() && player && slot < std::min(netSlots_.size(), int(waitroom.size())); slot++)
        if (netSlots_[slot] == player) return waitroom[std::size_t(slot)].Get();
    return nullptr;
}

// ---- Who is here

int MultiplayerRoomManager::PlayerCount() const { return Network() ? int(Network()->Session().Players().size()) : 0; }

int MultiplayerRoomManager::MostPlayers() const {
    const FusionSessionInfo* const info = FusionSessionInfo::Current();
    return info ? info->GetSessionMaxPlayersOrDefault() : PlayerCount();
}

std::string MultiplayerRoomManager::SessionText(std::string_view property) {
    const NetworkSession* const runner = FusionUtility::Runner();
    const SessionInfo* const info = runner ? runner->Info() : nullptr;
    if (!info) return "";
    const auto found = info->properties.find(property);
    return found == info->properties.end() ? "" : found->second.Text();
}

// A changed game could write words into the code, so players who may not chat see only the code that they used.
std::string MultiplayerRoomManager::JoinCode() {
    return OnlineChat::IsAllowed() ? SessionText("JoinCode") : JoinCodes::used;
}

// Doesn't wait for players whose games have stopped answering.
bool MultiplayerRoomManager::AllPlayerTrucksReady() const {
    const NetworkSession& session = Network()->Session();
    return std::ranges::all_of(session.Players(), [&](PlayerRef player) {
        const NetworkPlayer* const one = NetworkPlayer::GetPlayer(player);
        const NetworkTruck* const truck = one ? one->Truck() : nullptr;
        return session.IsAbsent(player) || (truck && truck->IsTruckBuilt());
    });
}

// ---- The start

std::string MultiplayerRoomManager::CanStartMatch() const {
    if (!IsMine()) return "local peer is not the host state authority";
    if (PlayerCount() < (FusionUtility::IsDebugMode() ? 1 : kFewest)) return "not enough players";
    if (PlayerCount() > MostPlayers())
        return fmt::format("{0} players but the level holds {1}", PlayerCount(), MostPlayers());
    if (!AllPlayerTrucksReady()) return "player trucks are not ready";
    return MatchRunner::current ? "" : "gamemode runner is missing";
}

MultiplayerRoomManager::CountdownPhase MultiplayerRoomManager::CountdownState() const {
    if (!Network() || !netStartTick_) return CountdownPhase::NotStarted;
    return Network()->Session().Tick() < netStartTick_ ? CountdownPhase::Ongoing : CountdownPhase::Finished;
}

int MultiplayerRoomManager::SecondsToStart() const {
    const NetworkSession& session = Network()->Session();
    return std::clamp(int(std::ceil((double(netStartTick_) - session.Tick()) * session.TickSeconds())), 0, kCountdown);
}

void MultiplayerRoomManager::StartMatch() {
    if (const std::string reason = CanStartMatch(); !reason.empty())
        return Log::Warning("[MP][Room] Start blocked: " + reason);
    if (netStartTick_) return;
    const NetworkSession& session = Network()->Session();
    netStartTick_ = session.Tick() + session.Ticks(kCountdown);
    netStartPlayers_ = PlayerCount();
    FusionSessionInfo::Current()->PrepareMatchStart();
    FusionSessionInfo::Current()->MarkCountdown();
    OnCountdown();
}

void MultiplayerRoomManager::WatchCountdown() {
    if (handedOver_) return;
    if (PlayerCount() < netStartPlayers_) {
        netStartTick_ = 0;
        FusionSessionInfo::Current()->ResetRoomState();
        return rpcSay_("A player got disconnected. Countdown cancelled.");
    }
    if (CountdownState() != CountdownPhase::Finished || !MatchRunner::current) return;
    handedOver_ = true;
    FusionSessionInfo::Current()->PreserveObjectsForMatch();
    MatchRunner::current->State_PreInit();
}

void MultiplayerRoomManager::Describe(Type<MultiplayerRoomManager>& t) {
    t.Name("MultiplayerFusion.MultiplayerRoomManager").Base<NetworkBehaviour>();
    t.Field("waitroom", &MultiplayerRoomManager::waitroom);
}

// ---- A hosted room

MultiplayerLobbyManager::Settings MultiplayerLobbyManager::CurrentSettings() {
    return {SessionText("SessionVisibility"), SessionText("GameModeKey"), SessionText("RunMode"),
            SessionText("LevelID"),           SessionText("LevelName"),   std::atoi(SessionText("MaxPlayers").c_str())};
}

bool MultiplayerLobbyManager::SaveLobbySettingsChanges(const Settings& settings) {
    if (!IsMine() || CountdownState() != CountdownPhase::NotStarted) return true;
    if (settings.maxPlayers < PlayerCount()) {
        const LanguageKey tooSmall("menu_multiplayer_level_too_small",
                                   "This level only has room for {0} players, but {1} are in the lobby.");
        DialogUtil::ShowInfoDialog(tooSmall.With(settings.maxPlayers, PlayerCount()));
        return false;
    }
    if (settings.gamemode != SessionText("GameModeKey") && MatchRunner::current)
        // the next frame brings the runner of the other mode
        Network()->Session().Despawn(*MatchRunner::current->Network());
    JoinCodes::used = JoinCodes::CodeIn(settings.visibility);
    Network()->Session().SetProperties({{"SessionVisibility", settings.visibility},
                                        {"JoinCode", JoinCodes::used},
                                        {"GameModeKey", settings.gamemode},
                                        {"RunMode", settings.runMode},
                                        {"LevelName", settings.levelName},
                                        {"LevelID", settings.levelId},
                                        {"MaxPlayers", settings.maxPlayers}});
    FusionSessionInfo::Current()->ManageSessionStatus("NONE");
    return true;
}

// While a game loads a match it doesn't answer, so another player leads the session. Back in the room, the founder becomes
// its host again.
void MultiplayerLobbyManager::HostUpdate() {
    NetworkSession& session = Network()->Session();
    if (MultiplayerServerOwner::IsLocal()) return;
    const std::string founder = MultiplayerServerOwner::ResolveOwnerObjectId();
    for (const NetworkPlayer* const player : NetworkEntity::Players())
        if (!founder.empty() && player->Account() == founder && !session.IsAbsent(player->InputAuth()) &&
            PlaceOf(player->InputAuth()) && player->Truck() && player->Truck()->IsTruckBuilt())
            return session.MakeMaster(player->InputAuth());
}

void MultiplayerLobbyManager::Describe(Type<MultiplayerLobbyManager>& t) {
    t.Name("MultiplayerFusion.MultiplayerLobbyManager").Base<MultiplayerRoomManager>();
}

}  // namespace game
