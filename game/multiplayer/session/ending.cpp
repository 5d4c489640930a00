// Leaving a session, losing it and coming back, and going over to another.
#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/entities/player_data.h"
#include "game/multiplayer/finding/matchmaking_coordinator.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/multiplayer/worlds/host_keeper.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

constexpr int RejoinWindowSeconds = 120, ReconnectAttemptDelaySeconds = 2, ResumeReconnectGraceSeconds = 2,
              BackgroundTimeoutDialogGraceSeconds = 15;

struct HumanReason {
    LanguageKey title, body;
    bool isOrdinary = false;  // an ordinary end, and no error that should be reported
};

HumanReason ShutdownReasonToHuman(EndReason reason) {
    using enum EndReason;
    switch (reason) {
        case Normal: return {};
        case InternalError:
            return {{"Error", "Error"},
                    {"fusion_shutdown_error",
                     "Shutdown was caused by some internal error. Make sure game is the latest version"}};
        case IncompatibleConfiguration:
            return {{"ending_other_version", "Other Version"},
                    {"ending_other_version_body",
                     "Everybody there plays another version of the game. Please update yours, or ask them to"},
                    true};
        case NameInUse:
            return {
                {"ending_name_in_use", "Room name in use"},
                {"ending_name_in_use_body", "There's a room with that name! Please try a different name or wait a while."}};
        case RemovedByService:
            return {{"ending_removed", "Removed from the room"},
                    {"ending_removed_body", "You were kicked. You can come back in two minutes, unless you were banned"},
                    true};
        case Closed:
            return {{"ending_closed", "Game Closed"},
                    {"ending_closed_body", "The session cannot be joined, the game is closed"},
                    true};
        case NotFound:
            return {{"ending_not_found", "Game Not Found"}, {"ending_not_found_body", "This room does not exist"}, true};
        case TooManyUsers:
            return {{"ending_too_many", "Max Players"},
                    {"ending_too_many_body", "The Max CCU has been reached, please try again later"},
                    true};
        case InvalidRegion:
            return {{"ending_invalid_region", "Invalid Region"},
                    {"ending_invalid_region_body", "The currently selected region is invalid"}};
        case IdExists:
            return {{"ending_id_exists", "ID already exists"},
                    {"ending_id_exists_body", "A room with this name has already been created"}};
        case Full: return {{"ending_full", "Game is full"}, {"ending_full_body", "This lobby is full!"}, true};
        case InvalidAuthentication:
            return {{"ending_invalid_authentication", "Invalid Authentication"},
                    {"ending_invalid_authentication_body", "The Authentication values are invalid"}};
        case AuthenticationFailed:
            return {{"ending_authentication_failed", "Authentication Failed"},
                    {"ending_authentication_failed_body", "Custom authentication has failed"}};
        case AuthenticationExpired:
            return {{"ending_authentication_expired", "Authentication Expired"},
                    {"ending_authentication_expired_body", "The authentication ticket has expired"}};
        case CloudTimeout:
            return {{"cloud_timeout", "Cloud Timeout"},
                    {"fusion_shutdown_cloud_timeout", "The connection with the relay has timed out"}};
        case AlreadyRunning:
            return {{"ending_already_running", "AlreadyRunning"}, {"ending_already_running_body", "Already running"}};
        case InvalidArguments:
            return {{"ending_invalid_arguments", "InvalidArguments"},
                    {"ending_invalid_arguments_body", "Invalid Arguments"}};
        case HostMigration:
            return {{"ending_host_migration", "HostMigration"}, {"ending_host_migration_body", "Host Migration"}};
        case ConnectionTimeout:
            return {{"ending_connection_timeout", "ConnectionTimeout"},
                    {"ending_connection_timeout_body", "Connection Timeout"}};
        case ConnectionRefused:
            return {{"ending_connection_refused", "ConnectionRefused"},
                    {"ending_connection_refused_body", "Connection Refused"}};
    }
    return {{"ending_unknown", "Unknown Shutdown Reason"}, LanguageKey::Raw(std::to_string(int(reason)))};
}

void ResetNetworkedState() {
    NetworkTruck::ResetState();
    NetworkPlayer::ResetState();
    NetworkEntity::ResetState();
}

}  // namespace

static void TellReturn(bool isClean) {
    Snagwire::Goal("Cancel matchmaking and return cleanly to the Multiplayer menu",
                   "Who leaves a session is in the menu again", "Look for a random match, and leave its room")
        .Category("Multiplayer")
        .IsTrue(isClean, "leaving the session did not shut down cleanly before returning to the menu");
}

// ---- When the player leaves

static void PutOwnThingsAway() {
    if (TruckRoot* own = NetworkTruck::LocalCarController()) own->DeInitialise(true);
    NetworkGamemodePlayerData::Despawn();
}

void FusionLauncher::LeaveSession() {
    PutOwnThingsAway();
    ShutdownForModeExit();
    TellReturn(true);
    onReturnToMultiplayerMenu.Raise();
}

void FusionLauncher::ShutdownForModeExit() {
    intentionalLeave_ = true;
    isReconnecting_ = suppressShutdownMenu_ = false;
    MatchmakingCoordinator::Stop();
    BuildSessionHostKeeper::ReleaseIfLastHost(networkRunner.Get(), BuildDirector::FlushIfHost());
    if (const Ref<NetworkSession> runner = std::exchange(networkRunner, {})) {
        runner->RemoveTarget(*this);
        runner->End().Forget();
    }
    ResetNetworkedState();
    SetConnectionStatus(FusionConnectionStatus::Disconnected);
}

// Leaves the session before the scenes are unloaded. Otherwise their networked objects would be removed for all who stay.
void FusionLauncher::OnApplicationQuit() {
    if (!networkRunner) return;
    PutOwnThingsAway();
    ShutdownForModeExit();
}

// ---- When a session ends by itself

void FusionLauncher::OnEnded(NetworkSession& runner, EndReason reason) {
    Snagwire::MemoryMark("mp: runner shutdown");
    const bool isOlder = networkRunner && networkRunner != &runner;
    Destroy(&runner.GetObject());
    if (isOlder) return;
    networkRunner = nullptr;
    ResetNetworkedState();
    if (suppressShutdownMenu_ || IsQuiet(reason)) return;
    const bool timedOut = reason == EndReason::ConnectionTimeout || reason == EndReason::CloudTimeout;
    const bool slept = isPaused_ || Time::Real() - lastResumeRealtime_ < BackgroundTimeoutDialogGraceSeconds;
    CompleteShutdownCallbackAsync(reason, timedOut && slept).Forget();
}

Task<> FusionLauncher::CompleteShutdownCallbackAsync(EndReason reason, bool backgroundInducedTimeout) {
    co_await Frames(2, Life());  // two frames later, since whoever awaited the start must see "Failed" first
    if (networkRunner || intentionalLeave_) co_return;
    SetConnectionStatus(FusionConnectionStatus::Disconnected);
    if (const HumanReason human = ShutdownReasonToHuman(reason); human.title.HasKey() && !backgroundInducedTimeout) {
        const auto text = LanguageKey::Format("{0} : {1}", human.title, human.body);
        if (human.isOrdinary) DialogUtil::ShowInfoDialog(text);
        else
            DialogUtil::ShowReportableError(text, std::exception_ptr(),
                                            fmt::format("ShutdownReason {0}; last target {1} ({2}); kind {3}", int(reason),
                                                        reconnectSessionName_, reconnectRegion_, int(sessionKind)));
    }
    TellReturn(false);
    onReturnToMultiplayerMenu.Raise();
}

// ---- Rejoining a lost session

void FusionLauncher::OnDisconnected(NetworkSession&) {
    if (!isReconnecting_ && !reconnectSessionName_.empty()) AttemptReconnect().Forget();
}

void FusionLauncher::OnApplicationPause(bool paused) {
    isPaused_ = paused;
    if (paused) return;
    lastResumeRealtime_ = Time::Real();
    CheckAfterResume().Forget();
}

Task<> FusionLauncher::CheckAfterResume() {
    co_await RealSeconds(ResumeReconnectGraceSeconds, Life());
    if (intentionalLeave_ || isReconnecting_ || reconnectSessionName_.empty() || networkRunner) co_return;
    Log::Info("[MP] Resume after background: connection dead, kicking reconnect");
    co_await AttemptReconnect();
}

Task<bool> FusionLauncher::EnterAnew(std::string sessionName, std::string regionKey, bool reclaimMemory) {
    if (networkRunner) networkRunner->End().Forget();
    co_await NextFrame(Life());
    if (intentionalLeave_) co_return false;
    SetupNetworkRunner();
    co_await JoinSession(sessionName, regionKey, {.preserveSessionKind = true, .reclaimMemory = reclaimMemory});
    co_return networkRunner && networkRunner->Connected();
}

Task<> FusionLauncher::AttemptReconnect() {
    isReconnecting_ = suppressShutdownMenu_ = true;
    SetConnectionStatus(FusionConnectionStatus::Reconnecting);
    MultiplayerSpinner::ShowSpinner({"Reconnecting...", "Reconnecting..."});
    const bool wasAlone = networkRunner && networkRunner->Players().size() == 1;
    const double rejoinDeadline = Time::Unscaled() + RejoinWindowSeconds;
    bool recovered = false;
    co_await NextFrame(Life());  // waits until the lost session has ended
    for (int attempt = 1; !wasAlone && isReconnecting_ && Time::Unscaled() < rejoinDeadline; attempt++) {
        Log::Info(fmt::format("[MP] Reconnect attempt {0} to {1} ({2})", attempt, reconnectSessionName_, reconnectRegion_));
        recovered = co_await EnterAnew(reconnectSessionName_, reconnectRegion_, attempt == 1);
        if (recovered) break;
        if (lastJoinFailure_ == EndReason::Closed || lastJoinFailure_ == EndReason::NotFound) {
            Log::Info(fmt::format("[MP] Reconnect aborted — room is gone ({0})", int(lastJoinFailure_)));
            break;
        }
        co_await RealSeconds(ReconnectAttemptDelaySeconds, Life());
    }
    if (!isReconnecting_) co_return;  // the player has left meanwhile, and may be on their way elsewhere
    isReconnecting_ = suppressShutdownMenu_ = false;
    MultiplayerSpinner::CloseSpinner();
    Snagwire::Goal("Rejoin the multiplayer session after a connection drop", "Who loses the line gets back in by themselves",
                   "Cut the line of one of two players, and connect it again")
        .Category("Multiplayer")
        .Players(2)
        .IsTrue(recovered, "the session could not be rejoined after the connection dropped");
    if (recovered) co_return Log::Info("[MP] Reconnected to " + reconnectSessionName_);
    if (intentionalLeave_) co_return;
    Log::Info(wasAlone ? "[MP] Reconnect skipped — we were alone, the room died with us"
                       : fmt::format("[MP] Reconnect failed within {0}s", RejoinWindowSeconds));
    const bool canHostAgain = sessionKind == SessionKind::HostedLobby && wasAlone && hostedLobbyArgs_;
    if (sessionKind == SessionKind::Matchmaking || canHostAgain) {
        menuBegins = canHostAgain ? MenuBegins::WithOwnLobby : MenuBegins::WithRandomMatch;
        co_return LeaveSession();
    }
    LeaveSession();
    DialogUtil::ShowReportableError(
        LanguageKey("mp_connection_lost_not_rejoined", "Connection lost — the session could not be rejoined."),
        std::exception_ptr(),
        fmt::format("Reconnect failed; last join failure {0}; session {1} ({2}); kind {3}; wasAlone {4}",
                    int(lastJoinFailure_), reconnectSessionName_, reconnectRegion_, int(sessionKind), wasAlone));
}

Task<bool> FusionLauncher::SwitchSession(std::string sessionName, std::string regionKey) {
    if (sessionName.empty() || !networkRunner || isReconnecting_) co_return false;
    suppressShutdownMenu_ = true;
    const bool entered = co_await EnterAnew(sessionName, regionKey, true);
    suppressShutdownMenu_ = false;
    co_return entered;
}

}  // namespace game
