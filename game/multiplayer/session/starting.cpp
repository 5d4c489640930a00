// The three ways into a session: hosting, joining by name, and whichever has room.
#include <fmt/format.h>
#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/utf16.h"
#include "engine/net/base64.h"
#include "engine/net/session/regions.h"
#include "engine/scene/scene_object.h"
#include "game/data/store/database.h"
#include "game/driving/livery/livery_texture_cache.h"
#include "game/driving/livery/livery_textures.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/platform/krb_analytics.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/util/engine_id.h"
#include "game/multiplayer/finding/session_list_tracker.h"
#include "game/multiplayer/scenes/scene_loader.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/session/join_codes.h"
#include "game/multiplayer/worlds/world_entry.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/backend/connection.h"
#include "game/shell/services/game_config.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

// The relays that the backend names: "eu=relay.example.org:7460 us=10.1.2.3:7460"
std::vector<Region> RelaysOfBackend() {
    std::istringstream words(GameConfig::GetString("MultiplayerRelays", ""));
    std::vector<Region> regions;
    for (std::string word; words >> word;)
        if (const std::size_t equals = word.find('='); equals != std::string::npos)
            regions.push_back({word.substr(0, equals), word.substr(equals + 1)});
    return regions;
}

void TakeRelaysFromBackend() {
    if (auto regions = RelaysOfBackend(); !regions.empty()) Regions::all = std::move(regions);
}

// The player's own relay is used instead of those that the backend names. No others may be listed here: whoever runs one gets
// tickets, and could go to the backend's relay with them while the player signs what that one asks.
void FindRelays() {
    static Subscription listening, leaving;
    if (const char* const address = std::getenv("GRAVELMAW_RELAY"); address && *address) {
        Regions::all = {{"relay", address}};
    } else {
        listening = GameConfig::OnFeaturesChanged.Add(&TakeRelaysFromBackend);
        leaving = ParseUtil::onOtherServer.Add([] { Regions::all = {{"local", ""}}; });
    }
}
const StartupHook hook{Startup::Earliest, &FindRelays};

// Fetches a ticket that tells the relay who the player is, and what they may do in a world. It is good only for who has the
// key. Empty: the relay doesn't ask for one, or nobody is signed in.
Task<std::string> FetchTicket(std::string session, SessionKey key) {
    if (!GameConfig::GetInt("MultiplayerTickets", 0) || !ParseAccountAPI::User()) co_return "";
    Parse::Map parameters{{"key", ToBase64(key.Public())}};
    if (const auto world = BuildServerSession::WorldIdOf(session))
        parameters.Set("worldId", *world), parameters.Set("session", session);
    const Response<Parse::Map> answer =
        co_await ParseUtil::CallWithin<Parse::Map>(5, "GetRelayTicket", std::move(parameters));
    co_return answer.Success() ? answer.Value()["ticket"].Text() : "";
}

SessionProperties OwnerProperties(std::string_view visibility) {
    return {{"JoinCode", JoinCodes::CodeIn(visibility)}, {"OwnerObjectId", FusionUtility::LocalObjectId()}};
}

SessionProperties LobbyProperties(const FusionLauncher::LobbyCreateArgs& lobby, int players) {
    const bool debug = FusionUtility::IsDebugMode();
    // strangers can read the session's name
    const std::string name = OnlineChat::IsAllowed() ? lobby.sessionName : EngineID::PlayerName();
    SessionProperties properties{{"SessionName", debug ? "TEST_LOBBY" : name},
                                 {"GameModeKey", lobby.gamemodeKey},
                                 {"LevelName", lobby.levelName},
                                 {"LevelID", lobby.levelID},
                                 {"MaxPlayers", players},
                                 {"SessionVisibility", debug ? "PRIVATE" : lobby.visibility},
                                 {"RunMode", lobby.runMode.empty() ? "TURN" : lobby.runMode}};
    properties.merge(OwnerProperties(lobby.visibility));
    return properties;
}

}  // namespace

std::string FusionLauncher::DeriveJoinCode(std::string_view deviceId) {
    constexpr std::string_view kLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
    uint32_t hash = 0;
    for (const char16_t unit : ToUtf16(deviceId)) hash = hash * 31 + unit;
    std::string code;
    for (; code.size() < 5; hash /= 32) code += kLetters[hash % 32];
    return code;
}

std::string JoinCodes::CodeIn(std::string_view visibility) {
    const std::string& machine = Application::Info().deviceId;
    if (OnlineChat::IsAllowed()) return FusionLauncher::DeriveJoinCode(machine);
    return visibility == kPrivate ? FusionLauncher::DeriveJoinCode(machine + Preferences::Text(OnlineChat::kPasswordKey))
                                  : "";
}

Task<std::optional<StartResult>> FusionLauncher::StartGameTracked(StartArgs request, bool reclaimMemory, Cancel cancel) {
    const Ref<NetworkSession> runner = networkRunner;
    const auto isWanted = [&] { return !IsDestroyed() && !intentionalLeave_ && runner && networkRunner == runner; };
    SessionListTracker::StopTracking();
    co_await NextFrame(Life());
    LiveryTextureCache::TrimUnreferenced();
    if (reclaimMemory) co_await AssetsAPI::UnloadUnusedAssets();
    if (!isWanted() || cancel.Requested()) co_return std::nullopt;
    if (Database::profile) co_await ZOZizizaClient::EnsureLiveryKtx2UrlForTruck(Database::profile->truck, cancel);
    if (!isWanted() || cancel.Requested()) co_return std::nullopt;

    const std::string owner = FusionUtility::LocalObjectId();
    request.token.assign(AsBytes(owner).begin(), AsBytes(owner).end());
    request.key = NetworkSession::KeyFor(request);
    request.ticket = co_await FetchTicket(request.name, *request.key);
    if (!isWanted() || cancel.Requested()) co_return std::nullopt;
    request.scenes = Get<CustomSceneLoader>();
    startGameRunner_ = runner;
    const StartResult result = co_await runner->Start(std::move(request));
    if (startGameRunner_ == runner) startGameRunner_ = nullptr;
    if (result.ok ? !isWanted() : IsDestroyed() || intentionalLeave_) co_return std::nullopt;
    if (result.ok) Snagwire::MemoryMark("mp: runner started Shared");
    else SetConnectionStatus(FusionConnectionStatus::Failed);
    co_return result;
}

void FusionLauncher::CaptureReconnectTarget(std::string regionKey) {
    reconnectSessionName_ = networkRunner->Info()->name;
    reconnectRegion_ = std::move(regionKey);
}

bool FusionLauncher::SpawnSessionObjects() {
    try {
        networkRunner->Spawn(*fussionSessionInfoPrefab);
        networkRunner->Spawn(*sceneManagerPrefab);
        return true;
    } catch (const Error&) {
        Log::Exception(std::current_exception(), this);
        LeaveSession();
        return false;
    }
}

Task<> FusionLauncher::CreateSession(LobbyCreateArgs lobby, bool useExactSessionName, Cancel cancelBeforeStart) {
    Snagwire::MemoryMark("mp: session create");
    StartArgs request{.region = lobby.regionKey, .players = ClampPlayerCount(lobby.roomCapacity)};
    request.properties = LobbyProperties(lobby, std::min(ClampPlayerCount(lobby.maxPlayers), request.players));
    if (useExactSessionName && !FusionUtility::IsDebugMode()) request.name = lobby.sessionName;
    JoinCodes::used = request.properties.at("JoinCode").Text();
    KrbMultiplayer::EnterMatch(
        {request.properties.at("SessionName").Text(), true, lobby.regionKey, JoinCodes::used, lobby.gamemodeKey});

    const auto result = co_await StartGameTracked(std::move(request), true, cancelBeforeStart);
    if (result && !result->ok)
        Log::Warning(fmt::format("[MP] Failed to create lobby in: {0} : {1}", lobby.regionKey, int(result->reason)));
    if (result ? !result->ok : cancelBeforeStart.Requested()) KrbMultiplayer::LeaveMatch();
    if (!result || !result->ok) co_return;
    const bool isNew =
        // a builder who joins a visitor's world leads it at once, though it isn't new
        networkRunner->IsMaster() && !FusionSessionInfo::Current();
    if (isNew && !SpawnSessionObjects()) co_return;
    CaptureReconnectTarget(lobby.regionKey);
    sessionKind = useExactSessionName ? SessionKind::Joined : SessionKind::HostedLobby;
    hostedLobbyArgs_ = useExactSessionName ? std::nullopt : std::optional(lobby);
}

Task<> FusionLauncher::RecreateStoredLobby() {
    if (hostedLobbyArgs_ && networkRunner) co_await CreateSession(*hostedLobbyArgs_);
}

Task<bool> FusionLauncher::JoinSession(std::string sessionName, std::string regionKey, JoinOptions options,
                                       Cancel cancelBeforeStart) {
    Snagwire::MemoryMark("mp: session join");
    lastJoinFailure_ = EndReason::Normal;
    quietGameNotFound_ = options.quietGameNotFound, quietRefusal_ = options.quietRefusal;
    StartArgs request{.name = std::move(sessionName), .region = regionKey, .mayCreate = false};
    if (!options.preserveSessionKind) JoinCodes::used = options.joinCode;
    if (!options.joinCode.empty()) request.properties = {{std::string(kJoinCode), options.joinCode}};
    const auto result = co_await StartGameTracked(std::move(request), options.reclaimMemory, cancelBeforeStart);
    const bool isQuiet = result && !result->ok && IsQuiet(result->reason);
    quietGameNotFound_ = quietRefusal_ = false;
    if (!result) co_return false;
    if (result->ok) {
        if (!options.preserveSessionKind) sessionKind = SessionKind::Joined, hostedLobbyArgs_.reset();
        CaptureReconnectTarget(regionKey);
        co_return false;
    }
    lastJoinFailure_ = result->reason;
    Log::Warning(fmt::format("[MP] Failed to join lobby in: {0} : {1}", regionKey, int(result->reason)));
    KrbMultiplayer::LeaveMatch();
    if (!isQuiet) co_return false;
    co_await NextFrame(Life());
    if (intentionalLeave_) co_return false;
    if (!networkRunner) SetupNetworkRunner();
    co_return true;
}

Task<> FusionLauncher::RandomSession(std::string multiplayerGamemodeKey, std::string regionKey, int maxPlayers) {
    StartArgs request{.region = regionKey, .players = ClampPlayerCount(maxPlayers)};
    request.properties = {{"GameModeKey", multiplayerGamemodeKey},
                          {"MaxPlayers", request.players},
                          {"LevelName", "1"},
                          {"LevelID", "LEGACY"},
                          {"SessionVisibility", "MATCHMAKING"},
                          {"RunMode", "TANDEM"}};
    JoinCodes::used.clear();
    const auto result = co_await StartGameTracked(std::move(request), true, {});
    if (!result) co_return;
    if (!result->ok)
        co_return Log::Warning(
            fmt::format("[MP] Failed to start matchmaking in: {0} : {1}", regionKey, int(result->reason)));
    CaptureReconnectTarget(regionKey);
    sessionKind = SessionKind::Matchmaking;
    hostedLobbyArgs_.reset();
    if (!networkRunner->IsMaster()) co_return;
    networkRunner->SetProperties(OwnerProperties("MATCHMAKING"));
    if (SpawnSessionObjects()) co_return;
    Log::Error("[MP] Failed to start game");
    SetConnectionStatus(FusionConnectionStatus::Failed);
}

}  // namespace game
