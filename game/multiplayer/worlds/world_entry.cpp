#include "game/multiplayer/worlds/world_entry.h"

#include <charconv>
#include <memory>

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/session/session.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/build_director.h"

using namespace engine;

namespace game {

// ---- Names

static constexpr std::string_view kPrefix = "world_";

// Sessions of worlds are called "world_AbCd123_5f0c...". The end is always different, since the last session may still be
// closing.
std::optional<std::string> BuildServerSession::WorldIdOf(std::string_view name) {
    if (!name.starts_with(kPrefix)) return {};
    const std::string_view id = name.substr(kPrefix.size(), name.find('_', kPrefix.size()) - kPrefix.size());
    return id.empty() ? std::nullopt : std::optional(std::string(id));
}
std::optional<std::string> BuildServerSession::TryGetWorldId(const NetworkSession* runner) {
    const SessionInfo* const info = runner ? runner->Info() : nullptr;
    return info ? WorldIdOf(info->name) : std::nullopt;
}
std::string BuildServerSession::KeyFor(const SessionClaim& claim, std::string_view worldId) {
    return claim.sessionKey.empty() ? std::string(kPrefix) + std::string(worldId) : claim.sessionKey;
}

// ---- Versions

static std::optional<int> NumberOf(std::string_view text) {
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

bool BuildSessionCoordinator::IsNewerThanOurs(std::string_view version) {
    const auto ours = NumberOf(FusionLauncher::NetworkVersion()), theirs = NumberOf(version);
    return ours && theirs && *ours < *theirs;
}

LanguageKey BuildSessionCoordinator::VersionRefusal(std::string_view version) {
    if (IsNewerThanOurs(version))
        return {"menu_multiplayer_freeroam_needs_update", "This world needs a newer version of the game."};
    return {"menu_multiplayer_freeroam_other_version", "This world is open in another version of the game."};
}

// ---- Entering a world

namespace {

constexpr int kUsualWait = 1200, kLongestWait = 90'000, kHostMayReturn = 20'000;  // milliseconds

bool entering = false;
std::string notEntered;  // the session that the last entry led to, until its world stands

// One attempt to enter a world. It exists as long as the attempt runs, and for the spinner's button.
struct Attempt {
    CancelSource cancel;
    bool finished = false;
    std::string worldId, shown;
    std::string opened;  // the session that this player is to host; empty: none
};
using AttemptPtr = std::shared_ptr<Attempt>;

FusionLauncher& Launcher() { return *FusionUtility::Open().fusionLauncher; }

void Cancel(const AttemptPtr& attempt) {
    const bool running = !std::exchange(attempt->finished, true);
    if (running) attempt->cancel.Request();
    MultiplayerSpinner::CloseSpinner();
    if (Launcher().IsRunnerStartingOrRunning()) Launcher().LeaveSession();
    // Players who wait for this player to open the world need not wait any longer.
    if (running && !attempt->opened.empty())
        BuildWorldClient::ReleaseSessionAsync(attempt->worldId, attempt->opened).Forget();
}

void Show(const AttemptPtr& attempt, const LanguageKey& message) {
    const std::string text = Language::GetTranslation(message);
    if (std::exchange(attempt->shown, text) == text) return;
    MultiplayerSpinner::ShowCancelableSpinner(LanguageKey::Raw(text), [attempt] { Cancel(attempt); });
}

void Fail(const LanguageKey& message, std::string_view details, const std::exception_ptr& why = {}) {
    MultiplayerSpinner::CloseSpinner();
    DialogUtil::ShowReportableError(message, why, details);
}

void Refuse(const LanguageKey& message) {
    MultiplayerSpinner::CloseSpinner();
    DialogUtil::ShowInfoDialog(message);
}

const LanguageKey& Banned() {
    static const LanguageKey key{"menu_multiplayer_freeroam_banned", "You are banned from this world."};
    return key;
}

std::string LevelOf(const BuildWorldJoinInfo& world) { return world.baseLevelId.empty() ? "EMPTY" : world.baseLevelId; }

constexpr std::string_view kMode = "freeroam";

Task<> Host(AttemptPtr attempt, BuildWorldJoinInfo world, std::string session, std::string region) {
    attempt->opened = session;
    co_await Launcher().CreateSession({.sessionName = std::move(session),
                                       .roomCapacity = world.maxPlayers,
                                       .maxPlayers = world.maxPlayers,
                                       .visibility = "PUBLIC",
                                       .gamemodeKey = std::string(kMode),
                                       .levelName = world.baseLevelName.empty() ? world.name : world.baseLevelName,
                                       .levelID = LevelOf(world),
                                       .regionKey = std::move(region)},
                                      true, attempt->cancel.Token());
}

bool Stands() { return BuildDirector::instance && BuildDirector::instance->CurrentStage() > BuildDirector::Stage::Loading; }

// Waits until the session's world is there, and then forgets that it wasn't entered. If a changed game has opened the
// session, no world ever appears.
Task<> WaitUntilItStands(std::string session) {
    while (FusionUtility::Runner() && FusionUtility::Runner()->Running()) {
        if (notEntered == session && Stands()) notEntered.clear();
        if (notEntered != session) co_return;
        co_await NextFrame();
    }
}

// Whether this player leads a session that a visitor has opened without putting a world into it. Builders lead such sessions
// at once.
Task<bool> LeadsNothing(engine::Cancel cancel) {
    constexpr double kArrivesWithin = 2.5;  // seconds; after 4 the game gives up a session without scenes
    const auto isEmpty = [] {
        const NetworkSession* const runner = FusionUtility::Runner();
        return runner && runner->Connected() && !FusionSessionInfo::Current();
    };
    for (const double latest = Time::Unscaled() + kArrivesWithin; isEmpty() && Time::Unscaled() < latest;)
        co_await NextFrame(cancel);
    co_return isEmpty() && FusionUtility::Runner()->IsMaster();
}

// Whether the session has another level than the world: a visitor may have opened it there, and what is built in it would
// stand in the wrong place.
bool IsElsewhere(const BuildWorldJoinInfo& world) {
    const NetworkSession* const runner = FusionUtility::Runner();
    return runner && runner->Connected() &&
           (FusionSessionInfo::TryGetSessionString(runner, "LevelID") != LevelOf(world) ||
            FusionSessionInfo::TryGetSessionString(runner, "GameModeKey") != kMode);
}

// True: not this time, and the backend should be asked again. A second refusal by the same session is told to the player.
Task<bool> JoinRunning(AttemptPtr attempt, BuildWorldJoinInfo world, std::string session, std::string region,
                       bool mayReturn) {
    const bool isFirst = std::exchange(notEntered, session) != session;
    if (co_await Launcher().JoinSession(session, region, {.quietGameNotFound = mayReturn, .quietRefusal = isFirst},
                                        attempt->cancel.Token()))
        co_return true;
    if (isFirst && (IsElsewhere(world) || co_await LeadsNothing(attempt->cancel.Token()))) {
        Launcher().ShutdownForModeExit();
        Launcher().SetupNetworkRunner();
        co_return true;
    }
    if (NetworkSession* const runner = FusionUtility::Runner(); runner && runner->Connected() && runner->IsMaster())
        runner->SetProperties(
            // The number of players is sent as well, since a visitor who opened the session may have allowed fewer.
            {{"MaxPlayers", FusionLauncher::ClampPlayerCount(world.maxPlayers)}});
    WaitUntilItStands(session).Forget();
    co_return false;
}

Task<> Claim(AttemptPtr attempt, BuildWorldJoinInfo world) {
    const std::string about = "world " + world.objectId;
    bool roomGone = false;
    for (int waited = 0;;) {
        const auto answer =
            co_await BuildWorldClient::AcquireSessionAsync(world.objectId, roomGone, notEntered, attempt->cancel.Token());
        if (attempt->cancel.Token().Requested()) co_return;
        if (!answer.Success())
            co_return Fail({"menu_multiplayer_freeroam_world_server_unreachable", "The worlds cannot be reached right now."},
                           about, answer.Exception());
        const SessionClaim& claim = answer.Value();
        if (claim.banned) co_return Refuse(Banned());
        if (claim.role == "version") co_return Refuse(BuildSessionCoordinator::VersionRefusal(claim.liveNetworkVersion));

        const std::string region = claim.region.empty() ? RegionPingService::HomeRegionKey() : claim.region;
        const std::string session = BuildServerSession::KeyFor(claim, world.objectId);
        if (claim.role == "host") {
            Show(attempt, LanguageKey("menu_multiplayer_freeroam_world_opening_in", "Opening world in {0}...")
                              .With(RegionPingService::Describe(region)));
            co_return co_await Host(attempt, world, session, region);
        }
        if (claim.role == "join") {
            Show(attempt, LanguageKey("menu_multiplayer_freeroam_world_joining_in", "Joining world in {0}...")
                              .With(RegionPingService::Describe(region)));
            const bool failed = co_await JoinRunning(attempt, world, session, region, waited < kHostMayReturn);
            if (!failed || attempt->cancel.Token().Requested()) co_return;
            // The backend may not know yet that the host's game has crashed, or that everybody has left.
            roomGone = Launcher().LastJoinFailure() == EndReason::NotFound;
        }
        Show(attempt, {"menu_multiplayer_freeroam_world_waiting", "Another player is opening this world..."});
        const int pause = claim.retryMs > 0 ? claim.retryMs : kUsualWait;
        if ((waited += pause) >= kLongestWait)
            co_return Fail({"menu_multiplayer_freeroam_world_open_slow", "This world takes too long to open. Try again."},
                           fmt::format("{}: nobody had it ready after {} ms", about, waited));
        co_await RealSeconds(pause / 1000.0, attempt->cancel.Token());
    }
}

Task<> Enter(AttemptPtr attempt, BuildWorldJoinInfo world) {
    if (world.objectId.empty()) co_return MultiplayerSpinner::CloseSpinner();
    attempt->worldId = world.objectId;
    Show(attempt, {"menu_multiplayer_freeroam_world_opening", "Opening world..."});
    co_await Claim(attempt, world);
}

Task<> Join(AttemptPtr attempt, std::string objectId, std::string password) {
    attempt->worldId = objectId;
    Show(attempt, {"menu_multiplayer_freeroam_world_opening", "Opening world..."});
    const auto answer = co_await BuildWorldClient::JoinAsync(objectId, password, attempt->cancel.Token());
    if (attempt->cancel.Token().Requested()) co_return;
    if (!answer.Success())
        co_return Fail(
            {"menu_multiplayer_freeroam_world_open_failed_password", "This world cannot be opened. Is the password right?"},
            "world " + objectId, answer.Exception());
    const BuildWorldJoinInfo& world = answer.Value();
    if (world.banned) co_return Refuse(Banned());
    if (world.versionMismatch) co_return Refuse(BuildSessionCoordinator::VersionRefusal(world.requiredNetworkVersion));
    co_await Enter(attempt, world);
}

// Keeps the spinner until the level is there, or the launcher has given up.
Task<> ToItsEnd(AttemptPtr attempt, Task<> entry) {
    std::exception_ptr fault;
    try {
        co_await std::move(entry);
    } catch (const Cancelled&) {
    } catch (const std::exception&) {
        fault = std::current_exception();
    }
    if (fault) {
        Log::Exception(fault);
        Fail({"menu_multiplayer_freeroam_world_open_failed", "This world cannot be opened."}, "world " + attempt->worldId,
             fault);
    }
    attempt->finished = true;
    if (FusionLauncher::connectionStatus != FusionConnectionStatus::Failed) co_return;
    MultiplayerSpinner::CloseSpinner();
    if (!attempt->opened.empty()) co_await BuildWorldClient::ReleaseSessionAsync(attempt->worldId, attempt->opened);
}

struct Busy {
    Busy() { entering = true; }
    ~Busy() { entering = false; }
};

}  // namespace

bool BuildSessionCoordinator::IsEntering() { return entering; }

Task<> BuildSessionCoordinator::JoinWorldAsync(std::string objectId, std::string password) {
    if (entering) co_return;
    const Busy busy;
    const auto attempt = std::make_shared<Attempt>();
    co_await ToItsEnd(attempt, Join(attempt, std::move(objectId), std::move(password)));
}

Task<> BuildSessionCoordinator::EnterWorldAsync(BuildWorldJoinInfo world) {
    if (entering) co_return;
    const Busy busy;
    const auto attempt = std::make_shared<Attempt>();
    co_await ToItsEnd(attempt, Enter(attempt, std::move(world)));
}

}  // namespace game
