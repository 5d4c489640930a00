#include "game/modes/career/knockout/game_mode_knockout.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/control.h"
#include "game/data/store/championships.h"
#include "game/data/store/database.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/crowd.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/core/player_actions.h"
#include "game/levels/objects/level.h"
#include "game/modes/career/career_event.h"
#include "game/modes/career/knockout/invented_runs.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/replay/session/replay_session.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/jukebox.h"
#include "game/shell/pause_menu.h"
#include "game/shell/services/adverts.h"
#include "game/shell/services/reward_ads.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using State = GameModeDragState;

// By the round that is to be raced, from the quarter final on.
struct RoundTexts {
    State bracket;
    const char *next, *again;
};
static constexpr RoundTexts kRounds[] = {{State::ShowQualifyKnockout, "QUARTER FINAL", "RESTARTING QUARTER FINALS..."},
                                         {State::ShowSemiFinal1, "SEMI FINAL", "RESTARTING SEMI FINALS..."},
                                         {State::ShowSemiFinal2, "FINAL", "RESTARTING FINALS..."},
                                         {State::ShowFinal, "", ""}};
static const RoundTexts& Coming(const Fixture& fixture) { return kRounds[std::to_underlying(fixture.Round()) - 1]; }

GameModeKnockout::GameModeKnockout(Entry given)
    : GameModeBase(given.sideBySide ? "GameModeSideBySide" : "GameModeDrag"),
      entry(std::move(given)),
      sideBySide(entry.sideBySide),
      levelAsset(CareerLevel(entry.level)),
      profileTruck(ProfileTruck()) {
    const auto& run = entry.championshipResults;
    replayEvent = NewReplayId();
    LevelAsset::Current = &levelAsset;
    ChampionshipInfo::Current = run ? Database::Championship(run->championship) : nullptr;
    Log::Info(fmt::format("{} Level={}, {}cameraPan={}", typeName, entry.level,
                          run ? fmt::format("championship={}, ", run->championship) : "",
                          entry.skipCameraPan ? "True" : "False"));
}

MechanicalFailureScope GameModeKnockout::FailureScope() const {
    return entry.championshipResults ? MechanicalFailureScope::Championship : MechanicalFailureScope::SinglePlayer;
}

// ---- Opening

Task<> GameModeKnockout::Open(GameModeMachine& machine) {
    co_await GameModeBase::Open(machine);
    Jukebox::NextTrack();
    loadedLevel = co_await OpenArena(levelAsset.prefab, typeName);
    loadedLevel->Initialise(sideBySide ? EventInfoType::SideBySide : EventInfoType::Drag, false, true);
    if (sideBySide && loadedLevel->checker) loadedLevel->checker->SetActive(true);
    pauseTapped = CreateDriveControls();
    CreateDisplays();
    DrawEntrants();
    if (!sideBySide) co_return loadedLevel->ShowLineup(competitors);

    AutomaticFinishQualifiers(*fixture, levelAsset);
    QualifyKnockout();
    bracket->endRound->SetVisibility(false);
    state = State::None;
}

void GameModeKnockout::DrawEntrants() {
    if (entry.championshipResults) {
        competitors = Database::FindChampionshipTrucks(entry.championshipResults->OID, &profileTruck);
    } else {
        competitors = Database::Trucks(kEntrants - 1, false, &profileTruck);
        Database::SetDifficultiesDrag(competitors);
    }
    fixture.emplace(Fixture::CreateEntrants(competitors, profileTruck), levelAsset.OID, ChampionshipInfo::CurrentOID(),
                    true);
    fixture->isDragRace = !sideBySide;
}

template <class Screen> static Screen* Hidden(const std::string& name, const std::string& group) {
    Screen* const screen = Generator::UI::CreateImmediate(name, group, name).Get<Screen>();
    screen->SetVisibility(false);
    return screen;
}

void GameModeKnockout::CreateDisplays() {
    endQualify = Hidden<UIEndDragQualify>("ui_end_drag_qualify", typeName);
    endDragRace = Hidden<UIEndDragRace>("ui_end_drag_race", typeName);
    endScreen = Hidden<UIEndScreen>("ui_end_screen", typeName);
    dragInstance = Hidden<UIDrag>("ui_drag", typeName);
    for (const auto& button :
         {endQualify->screenButton, endDragRace->screenButton, endScreen->screenButton, dragInstance->versus->screenButton})
        TakeTaps(*button);
    endDragRace->retryStage = [this] { RetryStage(); };
    dragInstance->dragLights->AddLightChangedDelegate([this](UILights::Side side, UILights::Lights lights) {
        if (heat) heat->OnLightChanged(side, lights);
    });
}

void GameModeKnockout::Loaded(GameModeMachine&) { StartCoroutine(NextDrag(entry.skipCameraPan, false)); }

// ---- What the player does

void GameModeKnockout::TakeTaps(ui::sprite::Control& screenButton) {
    screenButton.input = [this](const ui::sprite::Input& pointer) {
        if (pointer.gesture == ui::sprite::Gesture::Tap) InputDelegate();
    };
}

void GameModeKnockout::InputDelegate() {
    switch (state) {
        case State::StartingCameras: BeginStaging(); break;
        case State::DragFinished: EndDrag(); break;
        case State::ShowQualify: QualifyKnockout(); break;
        case State::ShowQualifyKnockout:
        case State::ShowSemiFinal1:
        case State::ShowSemiFinal2: NextDragSkipPan(); break;
        case State::ShowFinal: DragFinished(); break;
        case State::FinalShown: Leave(); break;
        default: return;
    }
    SoundManager::Play("TAP");
}

void GameModeKnockout::ManualUpdate(GameModeMachine&) {
    if (heat) heat->ManualUpdate();
    // Not the press that has brought this screen up.
    if (std::exchange(stateBefore, state) != state || UIPause::IsPaused() || ReplaySession::IsWatching()) return;
    const bool offersRetry = state == State::DragFinished && !endDragRace->screenButton->works;
    if (PlayerActions::Select.IsDown()) offersRetry ? endDragRace->OnContinueRewardAd() : InputDelegate();
    else if (PlayerActions::Cancel.IsDown() && offersRetry) endDragRace->OnNoRewardOption();
}

void GameModeKnockout::ManualFixedUpdate(GameModeMachine&) {
    if (heat) heat->ManualFixedUpdate();
}

void GameModeKnockout::InputPauseDelegate(PauseMenuAction action) {
    GameModeMachine& machine = *GameModeMachine::Instance();
    if (action == PauseMenuAction::MainMenu) machine.SetMode(std::make_shared<GameModeMainMenu>(profileTruck.OID));
    if (action == PauseMenuAction::EndRun) EndDragRace(true);
    if (action != PauseMenuAction::Restart) return;
    if (sideBySide) machine.SetMode(std::make_shared<GameModeSideBySide>(entry.level, true));
    else if (entry.championshipResults)
        machine.SetMode(std::make_shared<GameModeDrag>(entry.level, *entry.championshipResults, true));
    else machine.SetMode(std::make_shared<GameModeDrag>(entry.level, entry.enabledVehicles, true));
}

void GameModeKnockout::Screenshot() {
    const auto show = [display = dragInstance](bool shown) {
        UIButtonDrive::SetVisible(shown);
        if (display) display->gadgetMenu->SetVisibility(shown);
    };
    show(false);
    dragInstance->dragLights->Hide(0);
    heat->iphone->OnResetThrottleAndSteer();
    OpenPhotoScreen([show] { show(true); }, {});
}

// ---- Before a race

Task<> GameModeKnockout::NextDrag(bool ignorePan, bool retry) {
    CleanDrag();
    co_await ResetLevel();
    if (CancellationToken().Requested()) co_return;
    if (!retry) pair = InventHeats(*fixture, levelAsset);
    BeginDrag(ignorePan);
}

void GameModeKnockout::CleanDrag() {
    ReplaySession::Discard();
    state = State::NextDrag;
    heat.reset();
    if (GameModeMachine::IsPaused()) GameModeMachine::Pause(false);
    if (bracket) bracket->endRound->SetVisibility(false);
    dragInstance->Reset();
    CarController* const kept[] = {Generator::Trucks::PlayerTruck.Get()};
    Generator::Trucks::ClearAllExcept(kept);
}

// What the last race has knocked over stands again.
Task<> GameModeKnockout::ResetLevel() {
    const std::string drag = levelAsset.prefab + "_drag", own = sideBySide ? levelAsset.prefab + "_sidebyside" : drag;
    for (const Scene scene : Scenes::All())
        if (scene.Name() == drag || scene.Name() == own) co_await Scenes::Unload(scene);
    if (CancellationToken().Requested()) co_return;
    co_await Scenes::Load(own, LoadMode::Add);
    if (!entry.enabledVehicles)
        for (SceneObject* vehicles : Find::ByTag("vehicles")) vehicles->SetActive(false);
    co_await Frames(5);
}

void GameModeKnockout::BeginDrag(bool ignorePan) {
    CurrentAdverts().Load("double_earnings");
    Jukebox::SetVolume(80);
    TruckEngine::SetVolume(0.7f);  // as engines begin; the last result has turned his down
    Generator::Cameras::ClearAll();
    dragInstance->SetVisibility(true);
    heat.emplace(Heat::Setting{*this, *loadedLevel, levelAsset, *dragInstance, sideBySide, [this] { Go(); },
                               [this] { EndDragRace(false); }},
                 *pair);
    if (ignorePan) return BeginStaging();

    state = State::StartingCameras;
    dragInstance->versus->SetVisibility(true);
    dragInstance->versus->SetNames(heat->competitorOne.displayName, heat->competitorTwo.displayName);
    VersusCamera(0);
}

void GameModeKnockout::VersusCamera(std::size_t leg) {
    const std::size_t point = leg + (sideBySide ? 2 : 0);
    PanCamera(fmt::format("Versus {}", leg + 1), *loadedLevel, point, point, leg == 0 ? 2 : 0,
              [this, leg, life = CancellationToken()] {
                  if (life.Requested() || state != State::StartingCameras) return;
                  leg == 0 ? VersusCamera(1) : BeginStaging();
              });
}

void GameModeKnockout::BeginStaging() {
    state = State::Dragging;
    UIPause::SetDelegate([this](PauseMenuAction action) { InputPauseDelegate(action); });
    dragInstance->versus->SetVisibility(false);
    heat->BeginStaging();
}

void GameModeKnockout::Go() {
    UIButtonDrive::Instance()->SetScreenshot([this] { Screenshot(); });
    ReplaySession::BeginRun(sideBySide ? "SideBySide" : "Drag", true);
    ReplaySession::SetClock([panel = dragInstance->dragSplits] { return panel ? panel->RaceTime() : NAN; }, false);
    if (entry.championshipResults) ReplaySession::SetChampionship(&*entry.championshipResults);
    ReplaySession::SetRound(replayEvent, ++replayRound, ReplaySession::RoundName(std::to_underlying(fixture->Round())));
}

// ---- After it

void GameModeKnockout::EndDragRace(bool forfeit) {
    if (state != State::Dragging) return;
    state = State::DragFinished;
    UIPause::RemoveDelegate();  // there is nothing left to pause
    UIButtonDrive::SetVisible(false);
    dragInstance->SetVisibility(false);
    TruckEngine::SetVolume(0.2f);
    Jukebox::SetVolume(100);

    const HeatResult& result = heat->Judge(forfeit);
    const bool timed = result.player.outcome == HeatResult::Outcome::Timed;
    ReplaySession::SetResult(result.Won() ? 1 : 2, 2, timed ? result.player.total : 0, !timed);
    ReplaySession::EndRun();
    result.Show(*endDragRace, heat->competitorOne, heat->competitorTwo);
    if (result.Won()) Crowd::Applause(Crowd::CrowdExcitement::High, 3);
    const bool mayRetry = !result.Won() && !forfeit && fixture->Round() != FixtureRoundType::Qualify;
    endDragRace->advertButton->SetUp(mayRetry, mayRetry, endDragRace->RewardAction(), endDragRace->CancelAction(), true);
}

// The lost race is not recorded: the new one takes its place.
void GameModeKnockout::RetryStage() {
    ReplaySession::Discard();
    state = State::DragEnded;
    endDragRace->SetVisibility(false);
    Generator::UI::Info(sideBySide ? Coming(*fixture).again : "RESTARTING ROUND", [this, life = CancellationToken()] {
        if (!life.Requested()) StartCoroutine(NextDrag(true, true));
    });
}

void GameModeKnockout::EndDrag() {
    ReplaySession::Discard();
    endDragRace->SetVisibility(false);
    const FixtureRoundType round = fixture->Round();
    heat->SetPair(*fixture);
    heat.reset();
    ReportTimes();
    if (fixture->Round() == round) InventHeats(*fixture, levelAsset);
    fixture->NextRoundContains(profileTruck.OID) ? DragDifficulty::Win(levelAsset.OID)
                                                 : DragDifficulty::Loss(levelAsset.OID);

    if (round != FixtureRoundType::Qualify) {
        bracket->ShowClosedRound();
        return CloseRounds();
    }
    state = State::ShowQualify;
    ShowQualifyingTable(*endQualify, *fixture, profileTruck.OID);
}

void GameModeKnockout::QualifyKnockout() {
    endQualify->SetVisibility(false);
    TakeTaps(*bracket.emplace(*this, *fixture, profileTruck.OID).endRound->screenButton);
    CloseRounds();
}

// Once the player is out, the others race to the end at once.
void GameModeKnockout::CloseRounds() {
    while (fixture->Round() != FixtureRoundType::Finished && !fixture->NextRoundContains(profileTruck.OID)) {
        InventHeats(*fixture, levelAsset);
        bracket->ShowClosedRound();
    }
    state = Coming(*fixture).bracket;
}

void GameModeKnockout::NextDragSkipPan() {
    state = State::DragEnded;
    bracket->Hurry();
    Generator::UI::Info(Coming(*fixture).next, [this, life = CancellationToken()] {
        if (!life.Requested()) StartCoroutine(NextDrag(true, false));
    });
}

// ---- Closing

Task<> GameModeKnockout::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    state = State::None;
    heat.reset();
    if (endScreen) endScreen->Finish();
    pauseTapped.End();
    Generator::UI::ClearAllFromType(Bracket::kGroup);
    CloseArena(typeName);
    co_return;
}

}  // namespace game
