#include "game/screens/leagues/level_end_league_ui.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/store/player.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/random_id.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/online/backend/account.h"
#include "game/online/backend/failures.h"
#include "game/replay/ghost/board_replays.h"
#include "game/replay/library/replay_library.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/leagues/unsent_runs.h"
#include "game/screens/popups/league_podiums.h"
#include "game/shell/go_to.h"
#include "game/shell/prizes.h"

using namespace engine;

namespace game {
namespace {

using Language::GetTranslation;
using RunResult = LevelGroupLeaderboards::RunResult;

constexpr double kSendAgainAfter[] = {2, 10, 60};  // seconds

LanguageKey ReasonFor(const RunResult& run, int reward, bool forfeited) {
    if (forfeited) return {"DID NOT FINISH"};
    if (run.firstRun) return {"FIRST RUN REWARD"};
    if (reward < 1) return {run.isPersonalBest ? "RANK UNCHANGED" : "NO NEW RECORD"};
    return run.placesMovedUp == 1 ? LanguageKey("CLIMBED 1 PLACE")
                                  : LanguageKey("climbed_places", "CLIMBED {0} PLACES").With(run.placesMovedUp);
}

std::string BehindText(int gap) {
    if (gap < 1) return GetTranslation({"TIED"});
    return GetTranslation(gap == 1 ? LanguageKey("1 PT BEHIND") : LanguageKey("pts_behind", "{0} PTS BEHIND").With(gap));
}

int RewardOf(const LevelRun& run, const RunResult& result) {
    return run.newScore >= 1 ? Prizes::ForLeagueRun(result.firstRun, result.placesMovedUp) : 0;
}

LevelGroupLeaderboards::Run RequestOf(const LevelRun& run, const LeagueRun& league, std::string runId) {
    std::map<std::string, bool> objectives;
    for (const LevelObjective& objective : run.objectives)
        if (!objective.name.empty()) objectives[objective.name] = objective.cleared;
    return {
        .levelGroupId = league.league->Id(),
        .level = run.level,
        .levelIndex = league.Current().place,
        .score = run.newScore.value_or(0),
        .horsepower = run.horsepower,
        .truckoid = Database::LeaderboardTruckOID(run.truckoid),
        .gamemode = run.Board(),
        .forfeited = !run.newScore,
        .liveryId = Database::GetLiveryEventObjectId(run.truckoid),
        .objectives = std::move(objectives),
        .bestTime = Leaderboards::IsTimeBased(run.Board()) ? run.newScore.value_or(0) : 0,
        .runId = std::move(runId),
        .bestCombo = run.bestCombo,
        .rotationStartMs = league.league->rotationStartMs,
    };
}

// Works without the screen: a player who drives on at once must not lose the run, its reward or its replay.
Task<Response<RunResult>> SendRun(LevelRun run, std::shared_ptr<const LeagueRun> league, LevelGroupLeaderboards::Run request,
                                  std::shared_ptr<const UnsentRun> unsent) {
    auto sent = co_await LevelGroupLeaderboards::SubmitLevelGroupRun(std::move(request));
    if (ParseUtil::RefusalIn(sent.Typeless())) unsent->Settle(0);
    if (!sent.Success()) co_return sent;
    GamePopups::RecordLeagueRun(*league->league);
    Rivals::SendReplay(run.recording, {league->league->Id(), run.level->Id(), run.Board()}, run.newScore.value_or(0),
                       sent.Value().replayBoards)
        .Forget();
    unsent->Settle(RewardOf(run, sent.Value()));
    co_return sent;
}

}  // namespace

LevelEndLeagueUI::Kept LevelEndLeagueUI::Keep(const LevelRun& run, const LeagueRun& league) {
    if (league.isTest) return nullptr;
    return std::make_shared<const UnsentRun>(RequestOf(run, league, RandomId()), *league.league,
                                             run.recording ? run.recording->meta.id : "");
}

LevelEndLeagueUI& LevelEndLeagueUI::Show(LevelRun run, std::shared_ptr<const LeagueRun> league, std::function<void()> onEnd,
                                         std::function<void()> onRestart, Kept kept) {
    auto& screen = Spawn<LevelEndLeagueUI>();
    screen.run_ = std::move(run);
    screen.kept_ = kept ? std::move(kept) : Keep(screen.run_, *league);
    screen.league_ = std::move(league);
    screen.onEnd_ = std::move(onEnd);
    screen.onRestart_ = std::move(onRestart);
    return screen;
}

void LevelEndLeagueUI::Fill() {
    const LanguageKey progress = run_.newScore ? LanguageKey("event_x_of_y_complete", "EVENT {0} OF {1} COMPLETE")
                                               : LanguageKey("event_x_of_y", "EVENT {0} OF {1}");
    Write("event-progress", progress.With(league_->index + 1, league_->events.size()));
    Write("event-score", run_.newScore ? LanguageKey::Raw(ScoreText(0)) : LanguageKey("DNF"));
    OnClick("retry-btn", [this] { Leave(onRestart_); });
    OnClick("back-btn", [this] { Leave(onEnd_); });
    OnClick("submit-retry-btn", [this] { isSending_ = true; });
    OnClick("action-btn", [this] {
        if (!NextEvent()) return Leave(onEnd_);
        const auto next = league_->AtNext();
        if (next->isTest || next->IsCourse()) return Leave([next] { GoTo::LeagueEvent(next); });
        Leave([next] { GoTo::GarageBefore([next] { GoTo::LeagueEvent(next); }); });
    });
    AddObjectives(Part("objectives"), run_.objectives);
    if (league_->IsCourse()) Write("back-btn", {"courses_back", "ALL COURSES"});
    ShowNextEvent();
    MarkButton();
    if (!league_->isTest) return Submit().Forget();
    ShowRun({}, 0);
    Write("reward-reason", {"league_test_run", "A TRY: NOTHING COUNTS"});
    for (const char* part : {"event-place", "league-points-value", "reward-amount"}) ShowPart(part, false);
}

void LevelEndLeagueUI::OnUnwire() {
    counting_.Stop(), downloading_.Stop();
    nextPicture_.Clear();
    UXMLDialog::OnUnwire();
}

bool LevelEndLeagueUI::OnBackRequested() {
    if (!isSending_) Leave(onEnd_);
    return true;
}

void LevelEndLeagueUI::Leave(const std::function<void()>& then) {
    if (IsClosing()) return;
    const auto call = then;
    Close();
    call();
}

// Tries until the server has the run, even after the player has left. While they are here, they decide when to try again. A
// run that could not be sent is kept for the next start.
Task<> LevelEndLeagueUI::Submit() {
    const Ref self = this;
    const auto isHere = [self] { return self && !self->IsGone(); };
    const auto unsent = std::exchange(kept_, nullptr);
    const auto request = RequestOf(run_, *league_, unsent->Id());
    const auto send = [unsent, run = run_, league = league_, request] { return SendRun(run, league, request, unsent); };
    const std::string user = ParseAccountAPI::User() ? ParseAccountAPI::User()->Id() : "";
    for (std::size_t triesAlone = 0; isHere() || ParseAccountAPI::MatchUserID(user);) {
        if (isHere()) ShowSending();
        const auto sent = co_await send();
        const auto refusal = ParseUtil::RefusalIn(sent.Typeless());
        if (isHere()) sent.Success() ? ShowRun(sent.Value(), RewardOf(run_, sent.Value())) : ShowFailure(refusal);
        if (sent.Success() || refusal) co_return;
        if (isHere()) co_await Until([=] { return !isHere() || self->isSending_; });
        else if (triesAlone == std::size(kSendAgainAfter)) co_return;
        else co_await RealSeconds(kSendAgainAfter[triesAlone++]);
    }
}

void LevelEndLeagueUI::ShowSending() {
    isSending_ = true;
    Root()->Class("is-loading", true), Root()->Class("is-submit-failed", false);
    ShowPart("submit-retry-btn", false);
    Write("rows-note", {"LOADING..."});
    ShowPart("rows-note", true);
}

void LevelEndLeagueUI::ShowFailure(const std::optional<std::string>& refusal) {
    isSending_ = false;
    Root()->Class("is-loading", false), Root()->Class("is-submit-failed", true);
    ShowPart("submit-retry-btn", !refusal);
    ShowPart("retry-btn", bool(refusal));  // only after a refusal: otherwise the button above tries again
    MarkButton();
    if (run_.newScore) WriteRaw("event-score", ScoreText(*run_.newScore));
    if (refusal) WriteRaw("rows-note", *refusal);
    else Write("rows-note", {"league_not_sent", "The run could not be sent. It is kept, and sent later."});
}

void LevelEndLeagueUI::ShowRun(const RunResult& run, int reward) {
    isSending_ = false;
    Root()->Class("is-loading", false);
    for (const char* part : {"rows-note", "submit-retry-btn"}) ShowPart(part, false);
    ShowPart("retry-btn", true);
    MarkButton();
    Write("event-place", Compose(run.stageRank > 0 ? "{0} / {1}" : "—", OrdinalKey(run.stageRank), run.stageTotal));
    Write("reward-reason", ReasonFor(run, reward, !run_.newScore));
    counting_ = CountUp(reward);
    Part<doc::ScrollView>("standings-list").Clear();
    rows_ = 0;
    std::optional<int> points;
    for (const Row* above = nullptr; const Row& row : run.leaderboard) {
        if (ParseAccountAPI::MatchUserID(row.userId)) points = row.points;
        AddRow(row, std::exchange(above, &row), run);
    }
    if (const auto user = ParseAccountAPI::User(); user && !points && !run_.newScore) {
        Row own;
        own.userId = user->Id();
        AddRow(own, nullptr, run);
    }
    Write("league-points-value", LanguageKey("points_value", "{0} PTS").With("+" + std::to_string(points.value_or(0))));
    LetRowsIn();
}

// The rows of the standings slide in one by one.
void LevelEndLeagueUI::LetRowsIn() {
    constexpr int kEntranceReleaseMs = 32;
    doc::Element& list = Part("standings-list");
    list.Class("is-preparing");
    list.After(kEntranceReleaseMs, [&list] { list.Class("is-preparing", false); });
}

// Counts up the score first, and then the cash.
Task<> LevelEndLeagueUI::CountUp(int reward) {
    constexpr double kScoreAt = 0.64, kRewardAt = 1.48, kLasts = 0.72;  // seconds
    const double start = Time::Real();
    const auto counted = [&](double from, int target) {
        const double left = 1 - std::clamp((Time::Real() - start - from) / kLasts, 0.0, 1.0);
        return int(std::lround((1 - left * left * left) * target));
    };
    for (bool over = false; !over; co_await NextFrame()) {
        over = Time::Real() >= start + kRewardAt + kLasts;
        if (run_.newScore) WriteRaw("event-score", ScoreText(counted(kScoreAt, *run_.newScore)));
        WriteRaw("reward-amount", CashText(counted(kRewardAt, reward)));
    }
}

void LevelEndLeagueUI::AddRow(const Row& entry, const Row* above, const RunResult& run) {
    const bool isUser = ParseAccountAPI::MatchUserID(entry.userId), forfeited = isUser && !run_.newScore;
    doc::Element& row = AddBox(Part("standings-list"), "row entry league-row");
    row.Class("chosen", isUser);
    row.Class(fmt::format("stagger-{}", std::min(rows_++, 5)));
    AddLabel(row, entry.rank > 0 ? ToLocalizedOrdinal(entry.rank) : "—", "number");
    doc::Element& who = AddBox(row, "grow");
    AddLabel(who, isUser ? GetTranslation({"YOU"}) : entry.displayName, "line");
    if (isUser && !forfeited) DescribeOwnRow(who, entry, above, run);
    if (!entry.replayUrl.empty()) {
        const auto watch = row.AddNew<doc::Button>(GetTranslation({"WATCH"}));
        watch->SetClasses("ui-button flat wide");
        watch->clicked
            .Add([this, url = entry.replayUrl, name = entry.displayName] {
                if (downloading_.Done()) downloading_ = WatchReplay(url, name);
            })
            .Forget();
    }
    AddLabel(row, forfeited ? GetTranslation({"DNF"}) : entry.DisplayScore(), "");
    AddLabel(row, PointsText(entry.points), "points accent");
}

// Describes the player's row: whom they have passed, and how far ahead the next one is.
void LevelEndLeagueUI::DescribeOwnRow(doc::Element& who, const Row& entry, const Row* above, const RunResult& run) {
    LanguageKey moved;
    if (run.firstRun)
        moved = Compose("{0}  ·  {1}", LanguageKey("new_rank", "NEW → {0}").With(OrdinalKey(entry.rank)),
                        LanguageKey("FIRST RUN"));
    else if (run.placesMovedUp > 0)
        moved = Compose("{0} → {1}  ·  {2}", OrdinalKey(entry.rank + run.placesMovedUp), OrdinalKey(entry.rank),
                        run.placesMovedUp == 1 ? LanguageKey("UP 1 PLACE")
                                               : LanguageKey("up_places", "UP {0} PLACES").With(run.placesMovedUp));
    if (const std::string text = GetTranslation(moved); !text.empty()) AddLabel(who, text, "small good");
    if (above) AddLabel(who, BehindText(above->points - entry.points), "small muted");
}

Task<> LevelEndLeagueUI::WatchReplay(std::string url, std::string name) {
    const ScopedSpinner spinner({"lb_replay_loading", "Loading replay..."});
    const auto replay = co_await ReplayLibrary::DownloadAsync(url, name);
    if (!replay.Success())
        co_return DialogUtil::ShowReportableError({"replay_fetch_failed", "Couldn't download that replay."},
                                                  replay.Typeless(), "League replay url=" + url);
    const auto call = [shown = replay.Value()] { GoTo::Replay(shown); };
    Leave(call);
}

// Players who can't finish an event may drive the next one all the same, except in the game's own courses.
const LeagueRun::Event* LevelEndLeagueUI::NextEvent() const {
    return run_.newScore || !league_->IsCourse() ? league_->Next() : nullptr;
}

void LevelEndLeagueUI::ShowNextEvent() {
    const LeagueRun::Event* const next = NextEvent();
    ShowPart("next-event-card", next);
    ShowPart("back-btn", next || !run_.newScore);
    ShowPart("action-btn", next || run_.newScore);
    Write("action-btn", next ? LanguageKey("Next Event", "NEXT EVENT") : LanguageKey("COMPLETE"));
    if (!next) return;
    const auto level = next->Level();
    const auto number = next - league_->events.data() + 1;
    Write("next-event-progress", LanguageKey("event_x_of_y", "EVENT {0} OF {1}").With(number, league_->events.size()));
    WriteRaw("next-event-name", league_->IsCourse() ? GetTranslation(LanguageKey::FromData(level->Name())) : level->Name());
    Write("next-event-mode", GameModeData::NameIn(*level, next->mode));
    nextPicture_.Show(Part<doc::Image>("next-event-thumb"), level->GetImageSource(true, false));
}

// Enter goes on, or tries again where the player can't go on.
void LevelEndLeagueUI::MarkButton() {
    if (const doc::Element* const marked = Root()->OnPanel()->Focused(); marked && !marked->Has("hidden")) return;
    for (const char* button : {"action-btn", "retry-btn", "submit-retry-btn"})
        if (!Part(button).Has("hidden")) return Part(button).Focus();
}

void LevelEndLeagueUI::Describe(Type<LevelEndLeagueUI>& t) {
    t.Name("KRB.OnlineLevelStore.LevelEndLeagueUI").Base<StoreDialog>();
}

}  // namespace game
