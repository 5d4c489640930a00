#include "game/modes/levels/drag_race_runner.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/types/type.h"
#include "game/data/store/championships.h"
#include "game/data/store/trucks.h"
#include "game/framework/localization/clock_texts.h"
#include "game/levels/objects/course/mode_options.h"
#include "game/modes/levels/dragrace_data.h"
#include "game/online/levels/published_level.h"
#include "game/replay/ghost/replay_ghost.h"
#include "game/replay/session/replay_session.h"
#include "game/replay/viewer/replay_viewer.h"
#include "game/run/player_truck.h"
#include "game/screens/levels/community_level_play_controller.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {
namespace {

struct LaneChoice final : GameModeRunnerBase::IGameModeRunnerParameters {
    explicit LaneChoice(Ref<RacingLineData> lane) : lane(std::move(lane)) {}
    Ref<RacingLineData> lane;
};

// How many times longer a line takes because trucks must brake before its bends.
float BendsCost(RacingLine& line) {
    constexpr float kGains = 10, kBrakes = 8, kGrips = 9;  // m/s²: speeding up, braking, and sideways in a bend
    constexpr float kWindow = 8;                           // metres of the line over which a bend is measured
    struct Place {
        float before;  // metres from the point before
        float limit;   // m/s
    };
    std::vector<Place> places;
    const int last = int(line.InterpolatedPoints().size()) - 1;
    for (int i = 0, ahead = 0; i <= last; i++) {
        while (ahead < last && Distance(line.At(ahead).position, line.At(i).position) < kWindow) ahead++;
        const float way = Distance(line.At(ahead).position, line.At(i).position);
        const float turn = Angle(line.At(i).forward, line.At(ahead).forward) * kRadians;
        places.push_back({i ? Distance(line.At(i - 1).position, line.At(i).position) : 0,
                          std::min(line.maxSpeed, turn > 0.01f ? std::sqrt(kGrips * way / turn) : kInfinity)});
    }
    for (int i = last; i > 0; i--) {
        const float soon = places[std::size_t(i)].limit;
        float& limit = places[std::size_t(i - 1)].limit;
        limit = std::min(limit, std::sqrt(soon * soon + 2 * kBrakes * places[std::size_t(i)].before));
    }
    const auto seconds = [&](bool bends) {
        float speed = 1, all = 0;
        for (const Place& place : places) {
            const float gained = std::sqrt(speed * speed + 2 * kGains * place.before);
            const float next = std::min(gained, bends ? place.limit : line.maxSpeed);
            all += 2 * place.before / (speed + next);
            speed = next;
        }
        return all;
    };
    return last > 0 ? seconds(true) / seconds(false) : 1;
}

// The best times of computer drivers on this lane, and how long a race may last.
LevelAsset DescribeLane(const RacingLineData& lane) {
    LevelAsset level;
    level.allowedTime = Rules::PlayersDrag(1).seconds;
    // The best time, as a share of the line's own estimate. For the template's strip that is 10 s, and computer drivers take
    // 8.3 s with a good start, or 9.4 with a slow one.
    constexpr float kBest = 0.92f;
    const std::vector<float> guess = lane.GetMinSplits();
    const float bends = lane.RacingLine() ? BendsCost(*lane.RacingLine()) : 1;
    for (std::size_t i = 0; i < std::min(guess.size(), level.minSplit.size()); i++)
        level.minSplit[i] = guess[i] * kBest * bends;
    return level;
}

Heat::Lane LaneOf(const RacingLineData& lane) {
    return {RunPlace::Pose::On(lane.GetTransform()), lane.RacingLine(), lane.TrackLength()};
}

}  // namespace

// ---- Which lane

std::vector<GameModeRunnerBase::PlayMode> DragRaceGameModeRunner::GetPlayModes() const {
    const DragraceData& race = *Get<DragraceData>();
    std::vector<PlayMode> modes;
    for (const auto& lane : race.racingDatas)
        modes.push_back({GamemodeTag(), LanguageKey("run_drag_lane", "{0}: Lane {1}").With(ModeName(), lane->lineNumber),
                         Mode().GameModeEnabled() && race.ConditionAmountCallback() == 2,
                         std::make_shared<LaneChoice>(lane)});
    return modes;
}

static int ChosenLane(const std::string& tag) {
    const ModeOptionsData* const chosen = ModeOptionsCache::GetPersistentData(tag);
    const bool left = !chosen || chosen->GetProperty("DragModeOptionOne", true);
    return left ? 0 : chosen->GetProperty("DragModeOptiontwo", false) ? 1 : -1;
}

void DragRaceGameModeRunner::OnInitialize() {
    const DragraceData& race = *Get<DragraceData>();
    if (race.ConditionAmountCallback() < 2) {
        constexpr const char* kWhy =
            "This level does not have a both Drag Race Line, Please add both in Editor to play this mode.";
        CommunityLevelPlayController::pendingGamemodeSelect = publishedLevel_;
        CommunityLevelPlayController::pendingGamemodeMessage = kWhy;
        throw Error(kWhy);
    }
    const auto* const choice = dynamic_cast<const LaneChoice*>(parameters_.get());
    lane_ = choice ? choice->lane.Get() : race.SetSpawnPoint(ChosenLane(GamemodeTag()));
    level_ = DescribeLane(*lane_);
    if (publishedLevel_ && !publishedLevel_->Id().empty())
        Rivals::Prefetch({ReplaySession::LeagueId(), publishedLevel_->Id(), RecordedMode()});
}

// Computer drivers are stronger on a longer line, and against a player who wins.
RunRules DragRaceGameModeRunner::Rules() const {
    return Rules::PlayersDrag(lane_ ? lane_->GetDifficulty(lane_->pairedRacingLine->TrackLength()) : 1);
}

// ---- The event

void DragRaceGameModeRunner::Begin(bool showLevel) {
    auto opponents = Database::Trucks(kEntrants - 1, false, &ProfileTruck());
    Database::SetDifficultiesDrag(opponents);
    rounds_.clear();
    driven_ = 0;
    knockout_ = std::make_shared<Knockout>(*this, Fixture(Fixture::CreateEntrants(opponents, ProfileTruck()), 0, 0, true),
                                           level_, ProfileTruck());
    playing_ = Play(showLevel);
}

Task<> DragRaceGameModeRunner::Play(bool showLevel) {
    co_await knockout_->Play(showLevel);
    HideDisplays();
    showResult_();
    // the screen for ranked runs has its own button for the replay
    const bool isRanked = publishedLevel_ && !publishedLevel_->Id().empty();
    if (!isRanked && ReplaySession::CanWatch()) ReplayViewer::Offer();  // a replay of the last race
}

// Called if the player leaves early. A time that they have driven counts, though the opponent may still be on the way.
GameModeRunnerBase::Result DragRaceGameModeRunner::Judge(Run& race, End) {
    if (Heat& heat = *knockout_->heat; heat.HasFinished() && race.CurrentPhase() != Run::Phase::Over) {
        heat.GiveUp();
        const auto [player, opponent] = heat.Runs();
        knockout_->fixture.KeepTimeOfLost(player, opponent);
    }
    return JudgeEvent();
}

GameModeRunnerBase::Result DragRaceGameModeRunner::JudgeEvent() const {
    const Fixture& fixture = knockout_->fixture;
    const int place = fixture.FindOverallPosition(ProfileTruck().oid);
    const auto* const best = fixture.FindBestResult(ProfileTruck().oid);
    Result result{place == 1 ? LanguageKey("run_won", "YOU WIN") : LanguageKey("run_finished", "FINISHED"),
                  LanguageKey("run_drag_place", "Place {0} of {1}").With(place, kEntrants)};
    result.seconds = driven_ + knockout_->heat->Race().Seconds();
    if (!best) return result;
    result.message = LanguageKey("run_drag_best", "Place {0} of {1}\nBest time: {2}")
                         .With(place, kEntrants, TimeHelperS::MSSmm(best->Total()));
    result.score = int(best->Total() * 1000);  // not rounded, like the time on the display
    return result;
}

bool DragRaceGameModeRunner::HasScored() const {
    return knockout_->heat->HasFinished() || knockout_->fixture.FindBestResult(ProfileTruck().oid);
}

// A time that was driven counts between two races, too. The end of the event is stored by itself.
bool DragRaceGameModeRunner::HasResult(const Run& run) const {
    if (IsTestDrive() || knockout_->fixture.Round() == FixtureRoundType::Finished) return false;
    return HasScored() || (run.Running() && !IsLeague());
}

PauseLoss DragRaceGameModeRunner::WouldLose(Run&, PauseMenuAction action) {
    // a time counts in any case, and before the first round is won there is no more to lose
    if (IsTestDrive() || knockout_->fixture.Round() == FixtureRoundType::Qualify) return {};
    return knockout_->WouldLose(action, false);
}

void DragRaceGameModeRunner::OnUpdate() {
    if (knockout_) knockout_->ManualUpdate();
}

void DragRaceGameModeRunner::OnPhysics() {
    if (knockout_) knockout_->ManualFixedUpdate();
}

void DragRaceGameModeRunner::OnTearDown() {
    playing_.Stop();
    knockout_.reset();
    Generator::UI::ClearAllFromType(kDragScreens);
}

// ---- From race to race

Task<> DragRaceGameModeRunner::ResetLevel() {
    if (!knockout_->heat) return {};
    driven_ += knockout_->heat->Race().Seconds();
    knockout_->heat.reset();
    onRestartGamemode.Raise();
    return {};
}

Heat::Setting DragRaceGameModeRunner::NextHeat(const Fixture::Pair&, bool look) {
    const DragraceData& race = *Get<DragraceData>();
    RunRules rules = Rules();
    if (IsTestDrive()) rules.replay.clear();
    return {.rules = rules,
            .place = PlaceToRun(look),
            .player = LaneOf(*lane_),
            .competitor = LaneOf(*lane_->pairedRacingLine),
            .level = level_,
            .bestTime = knockout_->fixture.FindBestResult(ProfileTruck().oid)
                            ? knockout_->fixture.FindBestResult(ProfileTruck().oid)->Total()
                            : 0,
            .penalty = race.collisionPenaltyToggle ? race.collisionPenaltySeconds : 0,
            .onGo = [this] { Go(*knockout_->heat); },
            .onMenu = [this](PauseMenuAction action) { OnMenu(knockout_->heat->Race(), action); },
            .wouldLose = [this](PauseMenuAction action) { return WouldLose(knockout_->heat->Race(), action); },
            .onOver = {}};
}

void DragRaceGameModeRunner::Go(Heat& heat) {
    OnGo(heat.Race());
    OfferPhotos(heat.Race(), [&heat](bool shown) { heat.ShowPanel(shown); });
}

Task<bool> DragRaceGameModeRunner::ShowHeat(Heat& heat, bool mayRetry) { return ShowHeatPanel(heat.Result(), mayRetry); }

Task<> DragRaceGameModeRunner::ShowQualifying(const Fixture& fixture) {
    return ShowQualifyingPanel(QualifyingOf(fixture, ProfileTruck().oid, 8));
}

void DragRaceGameModeRunner::OnRoundClosed(const Fixture& fixture) {
    std::vector<int>& round = rounds_.emplace_back();
    for (const Fixture::Entrant& entrant : fixture.RoundEntrants()) round.push_back(entrant.truck);
}

Task<> DragRaceGameModeRunner::ShowBracket() { return ShowBracketPanel(rounds_, ProfileTruck().oid); }

void DragRaceGameModeRunner::OnJudged(bool goesOn) {
    goesOn ? lane_->IncreaseSetDifficulty() : lane_->SetDefaultDifficulty();
}

void DragRaceGameModeRunner::OnDecided(const Fixture&) { showResult_ = Settle(JudgeEvent()); }

void DragRaceGameModeRunner::Describe(Type<DragRaceGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.DragRaceGameModeRunner").Base<GameModeRunnerBase>();
}

}  // namespace game
