#include "game/screens/popups/league_podiums.h"

#include <fmt/ranges.h>
#include <algorithm>
#include <charconv>
#include <cmath>
#include <ranges>

#include "engine/assets/preferences.h"
#include "engine/core/lifecycle.h"
#include "game/data/store/careers.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/levels/leagues/level_group.h"
#include "game/screens/popups/game_popups.h"
#include "game/screens/popups/level_group_completed_dialog.h"
#include "game/screens/popups/prize_claims.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;
using game::LevelGroup;

namespace game::GamePopups {
namespace {

using Ms = int64_t;  // milliseconds since 1970
using Rewards = std::optional<std::vector<Parse::Data>>;

constexpr Ms kDay = 86'400'000;
constexpr Ms PodiumCheckTimeUtc = 3'600'000;  // the time of day (1:00 UTC) by which the server has worked out the podiums

struct Podiums {
    std::string leaguePopupsShownForUserId, leaguePodiumFetchUserId;
    Promise<Rewards> leaguePodiumFetch;
    Ms leaguePodiumFetchStartedMs = 0;
    bool leaguePopupsInFlight = false;
    Subscription loggedIn;
};
std::optional<Podiums> podiums;

std::string UserId() {
    const auto user = ParseAccountAPI::User();
    return user ? user->Id() : std::string();
}

// ---- When to ask

std::string PodiumChecksKey(const std::string& user) { return "LEAGUE_PODIUM_CHECKS_" + user; }
std::string LastPodiumFetchKey(const std::string& user) { return "LEAGUE_PODIUM_LAST_FETCH_" + user; }
std::string UnclaimedPodiumKey(const std::string& user) { return "LEAGUE_PODIUM_UNCLAIMED_" + user; }

Ms ToMs(DateTime moment) { return std::llround(moment.UnixSeconds() * 1000); }
Ms Now() { return ToMs(DateTime::Now()); }
Ms PodiumDay(Ms moment) { return (moment - PodiumCheckTimeUtc) / kDay; }

Ms ParseMs(std::string_view text) {
    Ms moment = 0;
    const auto [end, failure] = std::from_chars(text.begin(), text.end(), moment);
    return failure == std::errc() && end == text.end() && moment > 0 ? moment : 0;
}

std::vector<Ms> LoadChecks(const std::string& user) {
    const std::string stored = Preferences::Text(PodiumChecksKey(user));
    std::vector<Ms> checks;
    for (const auto item : std::views::split(stored, ',')) checks.push_back(ParseMs(std::string_view(item)));
    return checks;
}

void StoreChecks(const std::string& user, const std::vector<Ms>& checks) {
    if (checks.empty()) Preferences::Delete(PodiumChecksKey(user));
    else Preferences::Set(PodiumChecksKey(user), fmt::to_string(fmt::join(checks, ",")));
    Preferences::Save();
}

void AddPodiumCheck(const std::string& user, Ms moment) {
    std::vector<Ms> checks = LoadChecks(user);
    if (std::ranges::count(checks, moment)) return;
    checks.push_back(moment);
    StoreChecks(user, checks);
}

// Whether to ask the server for podiums. Once a day while a season is running, since its owner may end it earlier than
// announced.
bool IsFetchDue(const std::string& user, Ms now) {
    if (Preferences::Int(UnclaimedPodiumKey(user)) == 1 || PrizeClaim::AnyOpen()) return true;
    return !LoadChecks(user).empty() && PodiumDay(ParseMs(Preferences::Text(LastPodiumFetchKey(user)))) != PodiumDay(now);
}

void AddCheckAfter(const std::string& user, Ms seasonEnd) {
    const Ms sameDay = seasonEnd / kDay * kDay + PodiumCheckTimeUtc;
    AddPodiumCheck(user, sameDay < seasonEnd ? sameDay + kDay : sameDay);
}

// ---- Asking

Task<> Fetch(std::string user, Ms started, Promise<Rewards> result) {
    co_await PrizeClaim::FinishOpen();
    Parse::Map parameters{{"withCardInfo", true}};
    const auto answer = co_await ParseUtil::CallWithin<Parse::Map>(30, "GetUnclaimedLeaguePodiums", std::move(parameters),
                                                                   {}, CloudFuncOptions::NoRetry);
    const Parse::Map& found = answer.Value();
    if (!found.Has("rewards")) {
        // so that the next call tries again
        if (podiums->leaguePodiumFetchUserId == user) podiums->leaguePodiumFetchUserId.clear();
        result.TrySet({});
        co_return;
    }
    if (found["waits"].Bool()) AddPodiumCheck(user, (PodiumDay(started) + 1) * kDay + PodiumCheckTimeUtc);
    for (const Parse::Data& end : found["ends"].List()) AddCheckAfter(user, end.Long());
    Preferences::Set(LastPodiumFetchKey(user), std::to_string(started));
    Preferences::Save();
    for (const Parse::Data& entry : found["rewards"].List())
        if (const auto league = entry["levelGroup"].As<LevelGroup>(); league && found["cards"][league->Id()])
            league->card = LevelGroup::CardFrom(found["cards"][league->Id()]);
    result.TrySet(found["rewards"].GetKind() == Parse::Data::Kind::List ? Rewards(found["rewards"].List()) : Rewards());
}

std::optional<Promise<Rewards>> EnsureLeaguePodiumFetch() {
    const std::string user = UserId();
    if (user.empty() || !Careers::IsOpenFor(user)) return {};
    if (podiums->leaguePodiumFetchUserId == user) return podiums->leaguePodiumFetch;
    const Ms now = Now();
    if (!IsFetchDue(user, now)) return {};
    podiums->leaguePodiumFetchUserId = user;
    podiums->leaguePodiumFetchStartedMs = now;
    podiums->leaguePodiumFetch = {};
    Fetch(user, now, podiums->leaguePodiumFetch).Forget();
    return podiums->leaguePodiumFetch;
}

Task<Rewards> AwaitRewards() {
    const auto fetch = EnsureLeaguePodiumFetch();
    if (!fetch) co_return Rewards();
    if (!fetch->Done()) DialogUtil::SpinnerForTask({"Loading..."}, Awaited(*fetch));
    co_return co_await *fetch;
}

// ---- Showing

Task<bool> ShowPodiums(std::string user, std::vector<Parse::Data> rewards) {
    bool shown = false, allClaimed = true;
    // noted before they are shown, since the player may close the game meanwhile
    Preferences::Set(UnclaimedPodiumKey(user), 1);
    Preferences::Save();
    for (const Parse::Data& entry : rewards) {
        if (UserId() != user) {
            allClaimed = false;
            break;
        }
        const auto league = entry["levelGroup"].As<LevelGroup>();
        if (!league || !entry["rank"]) continue;
        if (entry["rotationEnd"]) league->completedRotationEndUtc = DateTime::FromUnix(entry["rotationEnd"].Number() / 1000);
        league->completedRotationDays = entry["rotationDays"].Int();
        const auto dialog = LevelGroupCompletedDialog::Open(league, entry["rank"].Int(), entry["rotationStart"].Long());
        if (dialog) allClaimed &= co_await *dialog, shown = true;
        else allClaimed = false;
    }
    if (allClaimed) Preferences::Delete(UnclaimedPodiumKey(user));
    else Preferences::Set(UnclaimedPodiumKey(user), 1);
    Preferences::Save();
    co_return shown;
}

// True on the way to the menu as well.
bool IsInMainMenu() {
    const GameModeMachine* const machine = GameModeMachine::Instance();
    return machine && machine->mode && machine->mode->typeName == "GameModeMainMenu";
}

// Signing in may open another career, and then the main menu is opened anew. Waits until the menu is that of this player.
// False if they have left the menu.
Task<bool> UntilMenuIsTheirs(std::string user) {
    constexpr int kSettled = 5;  // frames
    for (int settled = 0; settled < kSettled; settled++) {
        co_await NextFrame();
        if (UserId() != user || !IsInMainMenu()) co_return false;
        if (!Careers::IsOpenFor(user) || GameModeMachine::loading || !ScreenIsFree()) settled = -1;
    }
    co_return true;
}

// Shows podiums after a login. It waits without a spinner, since players want to press the menu's buttons at once.
Task<> ShowAfterLogin() {
    const std::string user = UserId();
    if (!co_await UntilMenuIsTheirs(user)) co_return;
    const auto fetch = EnsureLeaguePodiumFetch();
    if (!fetch || !co_await *fetch || !co_await UntilMenuIsTheirs(user)) co_return;
    if (co_await ShowCompletedLeaguePopups()) NotePopupShown();
}

// Checks for podiums after each login, since the player may have raced on another machine.
void HandleLogin() {
    const std::string user = UserId();
    if (user.empty()) return;
    // Podiums are fetched anew if somebody else was signed in meanwhile, however briefly.
    for (std::string* known : {&podiums->leaguePopupsShownForUserId, &podiums->leaguePodiumFetchUserId})
        if (*known != user) known->clear();
    AddPodiumCheck(user, Now());
    if (IsInMainMenu()) ShowAfterLogin().Forget();
}

void RegisterLoginPodiumCheck() { podiums.emplace().loggedIn = ParseAccountAPI::OnLogin.Add(&HandleLogin); }
const StartupHook registering{Startup::BeforeFirstScene, &RegisterLoginPodiumCheck};

}  // namespace

void RecordLeagueRun(const LevelGroup& league) {
    const auto reset = LevelGroup::NextResetAfter(false, league.rotationPeriodDays, league.rotationAnchor);
    if (reset && !UserId().empty()) AddCheckAfter(UserId(), ToMs(*reset));
}

bool HasUnendedLeagueRun() {
    return !UserId().empty() && std::ranges::any_of(LoadChecks(UserId()), [now = Now()](Ms check) { return check > now; });
}

void PrefetchCompletedLeaguePodiums() { EnsureLeaguePodiumFetch(); }

Task<bool> ShowCompletedLeaguePopups() {
    const std::string user = UserId();
    if (podiums->leaguePopupsInFlight || user.empty() || podiums->leaguePopupsShownForUserId == user) co_return false;
    struct InFlight {
        InFlight() { podiums->leaguePopupsInFlight = true; }
        ~InFlight() { podiums->leaguePopupsInFlight = false; }
    } const inFlight;

    Rewards rewards = co_await AwaitRewards();
    if (!rewards || UserId() != user) co_return false;
    // A menu that is just being opened anew would close them before the player has seen them.
    if (GameModeMachine::Instance() && !co_await UntilMenuIsTheirs(user)) co_return false;
    podiums->leaguePopupsShownForUserId = user;
    std::vector<Ms> checks = LoadChecks(user);
    std::erase_if(checks, [](Ms check) { return check <= podiums->leaguePodiumFetchStartedMs; });
    StoreChecks(user, checks);
    co_return co_await ShowPodiums(user, *std::move(rewards));
}

}  // namespace game::GamePopups
