#include "game/modes/career/knockout/game_mode_knockout.h"

#include <algorithm>

#include <fmt/format.h>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/data/store/championships.h"
#include "game/data/store/levels.h"
#include "game/driving/hud/crowd.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/level.h"
#include "game/modes/career/career_event.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/replay/session/replay_session.h"
#include "game/replay/viewer/replay_viewer.h"
#include "game/run/drag/invented_runs.h"
#include "game/run/player_truck.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/jukebox.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

// How much slower the others are for beginners: without it, they would leave beginners behind in qualifying, even after a
// heat that was won. It goes from 1 to 0 over the first podiums, so that one lucky run doesn't end it.
static float MercyForBeginners() {
    constexpr float kPodiums = 12;
    return 1 - std::min(float(Preferences::Int("TOP_3_WINS")) / kPodiums, 1.f);
}

// How much slower the others are. After the beginning this depends on the arena: each lost race there adds a little, and
// each win takes some away. Without it, average drivers would never qualify from the tenth arena on.
static float Mercy(int arena) {
    constexpr float kForEachLost = 0.12f, kMost = 0.5f;
    const float lost = (1 - DragDifficulty::Get(arena)) / DragDifficulty::kStep;
    return std::max(MercyForBeginners(), std::clamp(kForEachLost * lost, 0.f, kMost));
}

// Makes the others slower in the third arena, whose lane is too long for their times: the best truck needs 12.2 s, and the
// eighth of the others would take 11.4. Otherwise nobody would qualify once they are at full speed.
static LevelAsset PaceOfOthers(LevelAsset level, bool sideBySide) {
    constexpr float kSlower = 0.3f, kThirdLane = 0.16f;
    const float least = !sideBySide && level.oid == 3 ? kThirdLane : 0;
    for (float& split : level.minSplit) split *= 1 + std::max(kSlower * Mercy(level.oid), least);
    return level;
}

// Sets how good the others are. In a drag race they are so close together that a beginner who hits the wall once would be
// last, so they only get close step by step.
static void SetDifficulties(const Database::TruckAssets& others, float mercy) {
    Database::SetDifficulties(others);
    std::vector<std::pair<float, float>> apart;
    for (const TruckAsset* truck : others) apart.emplace_back(truck->prevDifficulty, truck->difficulty);
    Database::SetDifficultiesDrag(others);
    for (std::size_t i = 0; i < others.size(); i++) {
        others[i]->prevDifficulty = Lerp(others[i]->prevDifficulty, apart[i].first, mercy);
        others[i]->difficulty = Lerp(others[i]->difficulty, apart[i].second, mercy);
    }
}

GameModeKnockout::GameModeKnockout(Entry given)
    : GameModeBase(given.sideBySide ? "GameModeSideBySide" : "GameModeDrag"),
      entry_(std::move(given)),
      sideBySide_(entry_.sideBySide),
      levelAsset_(CareerLevel(entry_.level)),
      othersPace_(PaceOfOthers(levelAsset_, sideBySide_)),
      profileTruck_(ProfileTruck()) {
    const auto& run = entry_.championshipResults;
    replayEvent_ = NewReplayId();
    LevelAsset::current = &levelAsset_;
    ChampionshipInfo::current = run ? Database::Championship(run->championship) : nullptr;
    Log::Info(fmt::format("{} Level={}, {}cameraPan={}", typeName, entry_.level,
                          run ? fmt::format("championship={}, ", run->championship) : "",
                          entry_.skipCameraPan ? "True" : "False"));
}

MechanicalFailureScope GameModeKnockout::FailureScope() const {
    return entry_.championshipResults ? MechanicalFailureScope::Championship : MechanicalFailureScope::SinglePlayer;
}

// ---- The event

Task<> GameModeKnockout::Open(GameModeMachine&) {
    Jukebox::NextTrack();
    loadedLevel_ = co_await OpenArena(levelAsset_.prefab, typeName);
    loadedLevel_->Initialise(sideBySide_ ? EventInfoType::SideBySide : EventInfoType::Drag, false, true);
    if (sideBySide_ && loadedLevel_->checker) loadedLevel_->checker->SetActive(true);
    CreateDisplays();
    knockout_ = std::make_shared<Knockout>(*this, DrawEntrants(), othersPace_, profileTruck_);
    if (sideBySide_) AutomaticFinishQualifiers(knockout_->fixture, levelAsset_);
    else loadedLevel_->ShowLineup(competitors_);
}

template <class Screen> static Screen* Hidden(const std::string& name, const std::string& group) {
    Screen* const screen = Generator::UI::CreateImmediate(name, group, name).Get<Screen>();
    screen->SetVisibility(false);
    return screen;
}

void GameModeKnockout::CreateDisplays() {
    endQualify_ = Hidden<UIEndDragQualify>("ui_end_drag_qualify", typeName);
    endDragRace_ = Hidden<UIEndDragRace>("ui_end_drag_race", typeName);
    endScreen_ = Hidden<UIEndScreen>("ui_end_screen", typeName);
}

Fixture GameModeKnockout::DrawEntrants() {
    if (entry_.championshipResults) {
        competitors_ = Database::FindChampionshipTrucks(entry_.championshipResults->oid, &profileTruck_);
    } else {
        competitors_ = Database::Trucks(kEntrants - 1, false, &profileTruck_);
        SetDifficulties(competitors_, Mercy(levelAsset_.oid));
    }
    Fixture fixture(Fixture::CreateEntrants(competitors_, profileTruck_), levelAsset_.oid, ChampionshipInfo::CurrentOID(),
                    true);
    fixture.isDragRace = !sideBySide_;
    return fixture;
}

void GameModeKnockout::Loaded(GameModeMachine&) { playing_ = Play(); }

Task<> GameModeKnockout::Play() {
    co_await knockout_->Play(!entry_.skipCameraPan);
    ShowResults();
    co_await Tapped(endScreen_->screenButton);
    LeaveResults(*this, *endScreen_, levelUnlocked_);
}

void GameModeKnockout::OnMenu(PauseMenuAction action) {
    if (action == PauseMenuAction::Resume) return;
    if (action == PauseMenuAction::EndRun) return knockout_->heat->GiveUp();
    GameModeMachine& machine = *GameModeMachine::Instance();
    if (action == PauseMenuAction::MainMenu) return machine.SetMode(std::make_shared<GameModeMainMenu>(profileTruck_.oid));
    if (sideBySide_) machine.SetMode(std::make_shared<GameModeSideBySide>(entry_.level, true));
    else if (entry_.championshipResults)
        machine.SetMode(std::make_shared<GameModeDrag>(entry_.level, *entry_.championshipResults, true));
    else machine.SetMode(std::make_shared<GameModeDrag>(entry_.level, entry_.enabledVehicles, true));
}

// ---- A race

Task<> GameModeKnockout::ResetLevel() {
    const std::string drag = levelAsset_.prefab + "_drag", own = sideBySide_ ? levelAsset_.prefab + "_sidebyside" : drag;
    for (const Scene scene : Scenes::All())
        if (scene.Name() == drag || scene.Name() == own) co_await Scenes::Unload(scene);
    if (CancellationToken().Requested()) co_return;
    co_await Scenes::Load(own, LoadMode::Add);
    if (!entry_.enabledVehicles)
        for (SceneObject* vehicles : Find::ByTag("vehicles")) vehicles->SetActive(false);
    co_await Frames(5);
}

// A camera flight from high above the arena down to both trucks, and then closer.
static Task<> ShowBoth(Ref<Level> level, std::size_t first) {
    const auto player = RunPlace::Pose::On(*level->player->dragStart),
               other = RunPlace::Pose::On(*level->competitor->dragStart);
    const RunPlace::Pose middle{Lerp(player.position, other.position, 0.5f), player.rotation};
    co_await Glide("Versus 1", level, StartingCamera(*level, first), Beside(middle, {12, 6, 22}), 2);
    co_await Glide("Versus 2", level, Beside(middle, {8, 2.5f, 15}), Beside(middle, {4.5f, 1.6f, 10}), 0);
}

static Heat::Lane LaneOf(const DragLine& line) {
    return {RunPlace::Pose::On(*line.dragStart), line.racingLine, line.TrackLength()};
}

Heat::Setting GameModeKnockout::NextHeat(const Fixture::Pair& pair, bool look) {
    constexpr float kWeaker = 0.12f;
    const float power = loadedLevel_->powerMultiplier * (1 - kWeaker * Mercy(levelAsset_.oid));
    Jukebox::SetVolume(Jukebox::kEventVolume);
    if (!sideBySide_) loadedLevel_->HideFromLineup(pair.two.truck);

    RunPlace place{.arenaCameras = loadedLevel_->levelCameras.front()->Parent(), .level = &levelAsset_};
    if (look) place.flight = [level = loadedLevel_, first = sideBySide_ ? 2u : 0u] { return ShowBoth(level, first); };
    return {
        .rules = Rules::Drag(levelAsset_, power, sideBySide_),
        .place = std::move(place),
        .player = LaneOf(*loadedLevel_->player),
        .competitor = LaneOf(*loadedLevel_->competitor),
        .level = levelAsset_,
        .bestTime = sideBySide_ ? Database::FindBestSideBySideResult(levelAsset_.oid).value_or(SideBySideResult()).Total()
                                : Database::FindBestDragResult(levelAsset_.oid).value_or(DragResult()).Total(),
        .isBeginner = MercyForBeginners() == 1,
        .truck = Generator::Trucks::playerTruck.Get(),
        .onGo = [this] { Go(); },
        .onMenu = [this](PauseMenuAction action) { OnMenu(action); },
        .wouldLose =
            [this](PauseMenuAction action) { return knockout_->WouldLose(action, entry_.championshipResults.has_value()); },
        .onOver = {}};
}

void GameModeKnockout::Go() {
    Heat& heat = *knockout_->heat;
    OfferPhotos(heat.Race(), [&heat](bool shown) { heat.ShowPanel(shown); });
    if (entry_.championshipResults) ReplaySession::SetChampionship(&*entry_.championshipResults);
    ReplaySession::SetRound(replayEvent_, ++replayRound_,
                            ReplaySession::RoundName(std::to_underlying(knockout_->fixture.Round())));
}

Task<bool> GameModeKnockout::AfterHeat(Task<bool> result) {
    const bool again = co_await std::move(result);
    ReplaySession::Discard();  // no offer to watch a replay: the tables that follow are in the same place
    if (again) PayInAdvance(0);
    co_return again;
}

static int WorstPlaceIn(GameEntities::FixtureRoundType round) {  // the worst place of those who lose in this round
    return 8 >> (std::to_underlying(round) - std::to_underlying(GameEntities::FixtureRoundType::SemiFinal1));
}

Task<bool> GameModeKnockout::ShowHeat(Heat& heat, bool mayRetry) {
    heat.Race().KeepTruck();  // keeps the truck and its dents for the next race
    Jukebox::SetVolume(100);
    if (heat.Result().Won()) Crowd::Applause(Crowd::CrowdExcitement::High, 3);
    if (ReplaySession::CanWatch()) ReplayViewer::Offer();
    // Paid before the offer to try again, since the player may close the game instead of answering. In a championship the
    // event is driven anew then.
    if (mayRetry && !entry_.championshipResults)
        PayInAdvance(Prizes::ForEvent(levelAsset_, WorstPlaceIn(knockout_->fixture.Round())).Cash());
    return AfterHeat(ShowHeatResult(endDragRace_, heat.Result(), mayRetry));
}

// ---- Between two races

Task<> GameModeKnockout::ShowQualifying(const Fixture& fixture) {
    return ShowQualifyingTable(endQualify_, QualifyingOf(fixture, profileTruck_.oid, int(endQualify_->dragItem.size())));
}

void GameModeKnockout::OnRoundClosed(const Fixture& fixture) {
    if (bracket_) bracket_->AddClosedRound(fixture);
    else bracket_.emplace(fixture, profileTruck_.oid);
}

Task<> GameModeKnockout::ShowBracket() {
    bracket_->endRound->SetVisibility(true);
    co_await Tapped(bracket_->endRound->screenButton);
    bracket_->Hurry();
    bracket_->endRound->SetVisibility(false);
}

void GameModeKnockout::OnJudged(bool goesOn) {
    goesOn ? DragDifficulty::Win(levelAsset_.oid) : DragDifficulty::Loss(levelAsset_.oid);
}

Task<> GameModeKnockout::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    playing_.Stop();
    if (knockout_) knockout_->heat.reset();
    if (endScreen_) endScreen_->Finish();
    Generator::UI::ClearAllFromType(Bracket::kGroup);
    CloseArena(typeName);
    co_return;
}

}  // namespace game
