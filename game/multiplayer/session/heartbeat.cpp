// How a session keeps its entry in the backend's directory.
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/backend/ownership.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

constexpr double HeartbeatIntervalSeconds = 45, JoinableHeartbeatIntervalSeconds = 15, SearchingHeartbeatIntervalSeconds = 5,
                 HeartbeatTickSeconds = 1, kPatience = 15;
constexpr std::string_view KindMatchmaking = "matchmaking", KindLobby = "lobby";

double IntervalOf(const Parse::Map& beat) {
    if (!beat["open"].Bool()) return HeartbeatIntervalSeconds;
    if (beat["waiting"].Bool()) return SearchingHeartbeatIntervalSeconds;
    return beat["kind"].Text() == KindLobby ? JoinableHeartbeatIntervalSeconds : HeartbeatIntervalSeconds;
}

auto SendHeartbeat(Parse::Map beat, Cancel cancel) {
    return ParseUtil::CallWithin(kPatience, "PostSessionHeartbeat_v2", std::move(beat), std::move(cancel),
                                 CloudFuncOptions::NoRetry);
}

}  // namespace

// The directory takes the word of accounts only. Without one the relay still lists the session.
std::optional<Parse::Map> FusionSessionInfo::TryBuildHeartbeat() const {
    if (!ParseAccountAPI::User()) return {};
    const SessionInfo* const info = Network() ? Network()->Session().Info() : nullptr;
    if (!info) return {};
    const auto text = [&](std::string_view key) {
        const auto found = info->properties.find(key);
        return found == info->properties.end() ? "" : found->second.Text();
    };
    const std::string mode = text("GameModeKey"), visibility = text("SessionVisibility");
    if (mode.empty() || visibility.empty() || mode == "freeroam") return {};
    const bool matchmaking = visibility == "MATCHMAKING";
    // The session's own count: those who have left a match still have objects.
    return Parse::Map{{"sessionKey", info->name},
                      {"kind", matchmaking ? KindMatchmaking : KindLobby},
                      {"playerCount", Network()->Session().Players().size()},
                      {"maxPlayers", GetSessionMaxPlayersOrDefault()},
                      {"region", FusionUtility::instance->fusionLauncher->CurrentRegion()},
                      {"appVersion", FusionLauncher::NetworkVersion()},
                      {"open", info->open},
                      {"listed", visibility == "PUBLIC"},
                      {"waiting", matchmaking && IsWaitingForPlayers()},
                      {"lobbyName", text("SessionName")},
                      {"gameMode", mode},
                      {"levelName", text("LevelName")},
                      {"levelId", text("LevelID")},
                      {"runMode", text("RunMode")},
                      {"joinCode", text("JoinCode")},
                      // other machines of the same player recognise their own codes by it
                      {"machine", Ownership::MachineHere()},
                      {"maxPing", matchmaking ? RegionPingService::MaxPingMs() : 0}};
}

Task<> FusionSessionInfo::Beat() {
    for (;; co_await RealSeconds(HeartbeatTickSeconds)) {
        try {
            if (CanWriteSessionState()) co_await SendHeartbeatIfDue();
        } catch (const Error&) {
            Log::Exception(std::current_exception(), this);
        }
    }
}

Task<> FusionSessionInfo::SendHeartbeatIfDue() {
    const auto beat = NetworkEntity::Players().empty() ? std::nullopt : TryBuildHeartbeat();
    if (!beat || (*beat == lastSentBeat_ && Time::Unscaled() - lastSentTime_ < IntervalOf(*beat))) co_return;
    lastSentBeat_ = *beat;
    lastSentTime_ = Time::Unscaled();
    const auto answer = co_await SendHeartbeat(*beat, Life());
    const bool wasLogged = std::exchange(heartbeatFailureLogged_, !answer.Success());
    if (answer.Success() || wasLogged) co_return;
    try {
        answer.Throw();
    } catch (const std::exception& error) {
        Log::Warning(std::string("[MP][FusionSessionInfo] PostSessionHeartbeat_v2 failed: ") + error.what());
    }
}

// The session's own count decides: when this peer leaves, the objects of all players have gone here before this one.
void FusionSessionInfo::OnDespawned(bool) {
    StopRoutines();
    if (lastSentBeat_.empty() || Network()->Session().Players().size() > 1) return;
    lastSentBeat_.Set("playerCount", 0);
    SendHeartbeat(lastSentBeat_, {}).Forget();
}

}  // namespace game
