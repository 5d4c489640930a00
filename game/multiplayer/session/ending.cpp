// Leaving a session, losing it and coming back, and going over to another.
#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/entities/player_data.h"
#include "game/multiplayer/finding/matchmaking_coordinator.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;
using namespace game;

namespace MultiplayerFusion {
namespace {

constexpr int RejoinWindowSeconds = 120, ReconnectAttemptDelaySeconds = 2, ResumeReconnectGraceSeconds = 2,
              BackgroundTimeoutDialogGraceSeconds = 15;

struct HumanReason {
    std::string title, body;
    bool isOrdinary = false;  // nothing is broken, so there is nothing to report
};

std::string Translated(std::string_view key, std::string_view english) {
    return VYRFramework::Language::GetTranslation(LanguageKey(key, english));
}

HumanReason ShutdownReasonToHuman(EndReason reason) {
    using enum EndReason;
    switch (reason) {
        case Normal: return {};
        case InternalError:
            return {Translated("Error", "Error"),
                    Translated("fusion_shutdown_error",
                               "Shutdown was caused by some internal error. Make sure game is the latest version")};
        case IncompatibleConfiguration:
            return {"Other Version",
                    "Everybody there plays another version of the game. Please update yours, or ask them to", true};
        case NameInUse:
            return {"Room name in use", "There's a room with that name! Please try a different name or wait a while."};
        case RemovedByService:
            return {"Disconnected By Plugin Logic", "You were kicked, the room may have been closed", true};
        case Closed: return {"Game Closed", "The session cannot be joined, the game is closed", true};
        case NotFound: return {"Game Not Found", "This room does not exist", true};
        case TooManyUsers: return {"Max Players", "The Max CCU has been reached, please try again later", true};
        case InvalidRegion: return {"Invalid Region", "The currently selected region is invalid"};
        case IdExists: return {"ID already exists", "A room with this name has already been created"};
        case Full: return {"Game is full", "This lobby is full!", true};
        case InvalidAuthentication: return {"Invalid Authentication", "The Authentication values are invalid"};
        case AuthenticationFailed: return {"Authentication Failed", "Custom authentication has failed"};
        case AuthenticationExpired: return {"Authentication Expired", "The authentication ticket has expired"};
        case CloudTimeout:
            return {Translated("cloud_timeout", "Cloud Timeout"),
                    Translated("fusion_shutdown_cloud_timeout", "The connection with the relay has timed out")};
        case AlreadyRunning: return {"AlreadyRunning", "Already running"};
        case InvalidArguments: return {"InvalidArguments", "Invalid Arguments"};
        case HostMigration: return {"HostMigration", "Host Migration"};
        case ConnectionTimeout: return {"ConnectionTimeout", "Connection Timeout"};
        case ConnectionRefused: return {"ConnectionRefused", "Connection Refused"};
    }
    return {"Unknown Shutdown Reason", std::to_string(int(reason))};
}

void ResetNetworkedState() {
    NetworkTruck::ResetState();
    NetworkPlayer::ResetState();
    NetworkEntity::ResetState();
}

}  // namespace

// ---- On purpose

void FusionLauncher::LeaveSession() {
    if (CarController* own = NetworkTruck::LocalCarController()) own->DeInitialise(true);
    NetworkGamemodePlayerData::Despawn();
    ShutdownForModeExit();
    OnReturnToMultiplayerMenu.Raise();
}

void FusionLauncher::ShutdownForModeExit() {
    m_intentionalLeave = true;
    m_isReconnecting = false;
    MatchmakingCoordinator::Stop();
    if (const Ref<NetworkSession> runner = std::exchange(networkRunner, {})) {
        runner->RemoveTarget(*this);
        runner->End().Forget();
    }
    ResetNetworkedState();
    SetConnectionStatus(FusionConnectionStatus::Disconnected);
}

// ---- By itself

void FusionLauncher::OnEnded(NetworkSession& runner, EndReason reason) {
    Snagwire::MemoryMark("mp: runner shutdown");
    const bool isOlder = networkRunner && networkRunner != &runner;
    Destroy(&runner.GetObject());
    if (isOlder) return;
    networkRunner = nullptr;
    ResetNetworkedState();
    if (m_suppressShutdownMenu || (m_quietGameNotFound && reason == EndReason::NotFound)) return;
    const bool timedOut = reason == EndReason::ConnectionTimeout || reason == EndReason::CloudTimeout;
    const bool slept = m_isPaused || Time::Real() - m_lastResumeRealtime < BackgroundTimeoutDialogGraceSeconds;
    CompleteShutdownCallbackAsync(reason, timedOut && slept).Forget();
}

Task<> FusionLauncher::CompleteShutdownCallbackAsync(EndReason reason, bool backgroundInducedTimeout) {
    co_await Frames(2, Life());  // whoever awaited the start sees "Failed" first
    if (networkRunner || m_intentionalLeave) co_return;
    SetConnectionStatus(FusionConnectionStatus::Disconnected);
    if (const HumanReason human = ShutdownReasonToHuman(reason); !human.title.empty() && !backgroundInducedTimeout) {
        const auto text = LanguageKey::Raw(human.title + " : " + human.body);
        if (human.isOrdinary) DialogUtil::ShowInfoDialog(text);
        else
            DialogUtil::ShowReportableError(text, std::exception_ptr(),
                                            fmt::format("ShutdownReason {0}; last target {1} ({2}); kind {3}", int(reason),
                                                        m_reconnectSessionName, m_reconnectRegion, int(s_sessionKind)));
    }
    OnReturnToMultiplayerMenu.Raise();
}

// ---- Coming back

void FusionLauncher::OnDisconnected(NetworkSession&) {
    if (!m_isReconnecting && !m_reconnectSessionName.empty()) AttemptReconnect().Forget();
}

void FusionLauncher::OnApplicationPause(bool paused) {
    m_isPaused = paused;
    if (paused) return;
    m_lastResumeRealtime = Time::Real();
    CheckAfterResume().Forget();
}

Task<> FusionLauncher::CheckAfterResume() {
    co_await RealSeconds(ResumeReconnectGraceSeconds, Life());
    if (m_intentionalLeave || m_isReconnecting || m_reconnectSessionName.empty() || networkRunner) co_return;
    Log::Info("[MP] Resume after background: connection dead, kicking reconnect");
    co_await AttemptReconnect();
}

Task<bool> FusionLauncher::EnterAnew(std::string sessionName, std::string regionKey, bool reclaimMemory) {
    if (networkRunner) networkRunner->End().Forget();
    co_await NextFrame(Life());
    if (m_intentionalLeave) co_return false;
    SetupNetworkRunner();
    m_lastJoinFailure = EndReason::Normal;
    co_await JoinSession(sessionName, regionKey, {.preserveSessionKind = true, .reclaimMemory = reclaimMemory});
    co_return networkRunner && networkRunner->Connected();
}

Task<> FusionLauncher::AttemptReconnect() {
    m_isReconnecting = m_suppressShutdownMenu = true;
    SetConnectionStatus(FusionConnectionStatus::Reconnecting);
    const bool wasAlone = networkRunner && networkRunner->Players().size() == 1;
    const double rejoinDeadline = Time::Unscaled() + RejoinWindowSeconds;
    bool recovered = false;
    co_await NextFrame(Life());  // the lost session is still ending
    for (int attempt = 1; !wasAlone && m_isReconnecting && Time::Unscaled() < rejoinDeadline; attempt++) {
        Log::Info(
            fmt::format("[MP] Reconnect attempt {0} to {1} ({2})", attempt, m_reconnectSessionName, m_reconnectRegion));
        recovered = co_await EnterAnew(m_reconnectSessionName, m_reconnectRegion, attempt == 1);
        if (recovered) break;
        if (m_lastJoinFailure == EndReason::Closed || m_lastJoinFailure == EndReason::NotFound) {
            Log::Info(fmt::format("[MP] Reconnect aborted — room is gone ({0})", int(m_lastJoinFailure)));
            break;
        }
        co_await RealSeconds(ReconnectAttemptDelaySeconds, Life());
    }
    m_isReconnecting = m_suppressShutdownMenu = false;
    if (recovered) co_return Log::Info("[MP] Reconnected to " + m_reconnectSessionName);
    if (m_intentionalLeave) co_return;
    Log::Info(wasAlone ? "[MP] Reconnect skipped — we were alone, the room died with us"
                       : fmt::format("[MP] Reconnect failed within {0}s", RejoinWindowSeconds));
    LeaveSession();
    DialogUtil::ShowReportableError(
        LanguageKey("mp_connection_lost_not_rejoined", "Connection lost — the session could not be rejoined."),
        std::exception_ptr(),
        fmt::format("Reconnect failed; last join failure {0}; session {1} ({2}); kind {3}; wasAlone {4}",
                    int(m_lastJoinFailure), m_reconnectSessionName, m_reconnectRegion, int(s_sessionKind), wasAlone));
}

Task<bool> FusionLauncher::SwitchSession(std::string sessionName, std::string regionKey) {
    if (sessionName.empty() || !networkRunner || m_isReconnecting) co_return false;
    m_suppressShutdownMenu = true;
    const bool entered = co_await EnterAnew(sessionName, regionKey, true);
    m_suppressShutdownMenu = false;
    co_return entered;
}

}  // namespace MultiplayerFusion
