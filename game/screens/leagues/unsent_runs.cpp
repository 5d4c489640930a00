#include "game/screens/leagues/unsent_runs.h"

#include <algorithm>
#include <set>

#include "engine/core/wait.h"
#include "game/data/records/waiting.h"
#include "game/data/store/careers.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/backend/failures.h"
#include "game/online/backend/ownership.h"
#include "game/replay/ghost/board_replays.h"
#include "game/replay/library/replay_library.h"
#include "game/run/unsent_scores.h"
#include "game/screens/leagues/level_end_league_ui.h"
#include "game/screens/popups/league_podiums.h"
#include "game/shell/prizes.h"

using namespace engine;

namespace game {
namespace {

std::set<std::string> beingSent;  // ids of the runs that are being sent

std::string User() { return ParseAccountAPI::User() ? ParseAccountAPI::User()->Id() : ""; }

std::vector<KeptLeagueRun> KeptFor(const std::string& user) {
    RecordStore* const store = Database::ObjectDb();
    return store ? store->Where<KeptLeagueRun>([&](const KeptLeagueRun& run) { return run.user == user; })
                 : std::vector<KeptLeagueRun>();
}

void SettleRun(const std::string& user, const std::string& id, int reward) {
    // the player's career isn't open: the run will be sent again, and the server will answer the same
    if (reward > 0 && !Careers::IsOpenFor(user)) return;
    const std::vector<KeptLeagueRun> all = KeptFor(user);
    const auto kept = std::ranges::find(all, id, &KeptLeagueRun::id);
    if (kept == all.end() && !user.empty()) return;  // the run was sent twice, and has been paid already
    if (kept != all.end()) Database::Delete(*kept);
    if (reward > 0) Database::EarnCash(reward, "communitylevel");
    else Database::SaveProfile();  // without this, the deletion would not be saved
}

LevelGroupLeaderboards::Run ToRun(const KeptLeagueRun& kept) {
    const auto level = std::make_shared<PublishedLevel>();
    level->SetId(kept.level);
    return {.levelGroupId = kept.league,
            .level = level,
            .levelIndex = kept.index,
            .score = kept.score,
            .horsepower = kept.horsepower,
            .truckoid = kept.truck,
            .gamemode = kept.mode,
            .forfeited = kept.forfeited,
            .liveryId = kept.livery,
            .runId = kept.id,
            .bestCombo = kept.combo,
            .rotationStartMs = kept.season < 0 ? std::nullopt : std::optional(int64_t(kept.season))};
}

int RewardOf(const KeptLeagueRun& kept, const LevelGroupLeaderboards::RunResult& result) {
    LevelGroup league;
    league.rotationPeriodDays = kept.periodDays;
    if (kept.anchor > 0) league.rotationAnchor = DateTime::FromUnix(kept.anchor);
    GamePopups::RecordLeagueRun(league);
    return kept.score >= 1 ? Prizes::ForLeagueRun(result.firstRun, result.placesMovedUp) : 0;
}

void SendReplay(const KeptLeagueRun& kept, std::vector<std::string> boards) {
    const auto row = boards.empty() ? std::nullopt : ReplayLibrary::Find(kept.replay);
    const auto replay = row ? ReplayLibrary::Load(*row) : Response<ReplayRecording::Shared>();
    if (replay.Success())
        Rivals::SendReplay(replay.Value(), {kept.league, kept.level, kept.mode}, kept.score, std::move(boards)).Forget();
}

}  // namespace

UnsentRun::UnsentRun(const Run& run, const LevelGroup& league, std::string replay)
    : user_(UnsentScores::Driver()), id_(run.runId) {
    if (user_.empty()) return;
    KeptLeagueRun kept;
    kept.id = id_, kept.user = user_;
    kept.league = run.levelGroupId, kept.leagueName = league.DisplayName();
    kept.level = run.level ? run.level->Id() : "";
    kept.mode = run.gamemode, kept.livery = run.liveryId, kept.replay = std::move(replay);
    kept.index = run.levelIndex, kept.score = run.score, kept.horsepower = run.horsepower;
    kept.truck = run.truckoid, kept.combo = run.bestCombo, kept.forfeited = run.forfeited;
    kept.season = run.rotationStartMs ? double(*run.rotationStartMs) : -1;
    kept.periodDays = league.rotationPeriodDays;
    kept.anchor = league.rotationAnchor ? league.rotationAnchor->UnixSeconds() : 0;
    Database::StoreObject(kept);
    beingSent.insert(id_);
}

UnsentRun::~UnsentRun() { beingSent.erase(id_); }

void UnsentRun::Settle(int reward) const { SettleRun(user_, id_, reward); }

// Sends all runs that were kept. False: the server can't be reached.
static Task<bool> SendAll(std::string user) {
    for (const KeptLeagueRun& kept : KeptFor(user)) {
        if (User() != user || !Ownership::IsSignedIn()) co_return true;
        if (!beingSent.insert(kept.id).second) continue;
        struct Sending {
            const std::string& id;
            ~Sending() { beingSent.erase(id); }
        } const sending{kept.id};
        const auto sent = co_await LevelGroupLeaderboards::SubmitLevelGroupRun(ToRun(kept));
        if (sent.Success()) {
            SettleRun(user, kept.id, RewardOf(kept, sent.Value()));
            SendReplay(kept, sent.Value().replayBoards);
        } else if (const auto why = ParseUtil::RefusalIn(sent.Typeless())) {
            SettleRun(user, kept.id, 0);
            DialogUtil::ShowInfoDialog(LanguageKey("league_run_refused", "Your run in {0} does not count. {1}")
                                           .With(EscapeRichText(kept.leagueName), EscapeRichText(*why)));
        } else if (ParseUtil::IsTransientParseFault(sent.Exception())) co_return false;  // the others would fail as well
    }
    co_return true;
}

Task<> SendUnsentRuns(Cancel left) {
    const std::string user = User();
    if (user.empty()) co_return;
    while (!Careers::IsOpenFor(user) || !Ownership::IsSignedIn()) {  // the game may still ask whose the server is
        co_await NextFrame(left);
        if (User() != user) co_return;
    }
    for (const double pause : {30, 120, 600}) {  // seconds
        if (co_await SendAll(user) && co_await UnsentScores::SendAll(user)) co_return;
        co_await RealSeconds(pause, left);
    }
}

}  // namespace game
