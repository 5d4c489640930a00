#include "game/modes/career/knockout/game_mode_knockout.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/data/store/championships.h"
#include "game/data/store/levels.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/hud/crowd.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/vehicle/car_controller.h"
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
#include "game/shell/services/adverts.h"

using namespace engine;

namespace game {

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

// ---- The event

Task<> GameModeKnockout::Open(GameModeMachine& machine) {
    co_await GameModeBase::Open(machine);
    Jukebox::NextTrack();
    loadedLevel = co_await OpenArena(levelAsset.prefab, typeName);
    loadedLevel->Initialise(sideBySide ? EventInfoType::SideBySide : EventInfoType::Drag, false, true);
    if (sideBySide && loadedLevel->checker) loadedLevel->checker->SetActive(true);
    CreateDisplays();
    knockout = std::make_shared<Knockout>(*this, DrawEntrants(), levelAsset, profileTruck);
    if (sideBySide) AutomaticFinishQualifiers(knockout->fixture, levelAsset);
    else loadedLevel->ShowLineup(competitors);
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
}

Fixture GameModeKnockout::DrawEntrants() {
    if (entry.championshipResults) {
        competitors = Database::FindChampionshipTrucks(entry.championshipResults->OID, &profileTruck);
    } else {
        competitors = Database::Trucks(kEntrants - 1, false, &profileTruck);
        Database::SetDifficultiesDrag(competitors);
    }
    Fixture fixture(Fixture::CreateEntrants(competitors, profileTruck), levelAsset.OID, ChampionshipInfo::CurrentOID(),
                    true);
    fixture.isDragRace = !sideBySide;
    return fixture;
}

void GameModeKnockout::Loaded(GameModeMachine&) { playing = Play(); }

Task<> GameModeKnockout::Play() {
    co_await knockout->Play(!entry.skipCameraPan);
    DragFinished();
    co_await Tapped(endScreen->screenButton);
    LeaveResults(*this, *endScreen, levelUnlocked);
}

void GameModeKnockout::InputPauseDelegate(PauseMenuAction action) {
    GameModeMachine& machine = *GameModeMachine::Instance();
    if (action == PauseMenuAction::MainMenu) machine.SetMode(std::make_shared<GameModeMainMenu>(profileTruck.OID));
    if (action == PauseMenuAction::EndRun) knockout->heat->GiveUp();
    if (action != PauseMenuAction::Restart) return;
    if (sideBySide) machine.SetMode(std::make_shared<GameModeSideBySide>(entry.level, true));
    else if (entry.championshipResults)
        machine.SetMode(std::make_shared<GameModeDrag>(entry.level, *entry.championshipResults, true));
    else machine.SetMode(std::make_shared<GameModeDrag>(entry.level, entry.enabledVehicles, true));
}

// ---- A race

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

static Task<> ShowBoth(Ref<Level> level, std::size_t first) {
    for (const std::size_t leg : {0, 1})
        co_await Pan(fmt::format("Versus {}", leg + 1), level, first + leg, first + leg, leg == 0 ? 2 : 0);
}

static Heat::Lane LaneOf(const DragLine& line) {
    return {RunPlace::Pose::On(*line.dragStart), line.racingLine, line.TrackLength()};
}

Heat::Setting GameModeKnockout::NextHeat(const Fixture::Pair& pair, bool look) {
    CurrentAdverts().Load("double_earnings");
    Jukebox::SetVolume(80);
    TruckEngine::SetVolume(0.7f);  // as engines begin; the last result has turned his down
    if (!sideBySide) loadedLevel->HideFromLineup(pair.two.truck);

    RunPlace place{.arenaCameras = loadedLevel->levelCameras.front()->Parent(), .level = &levelAsset};
    if (look) place.flight = [level = loadedLevel, first = sideBySide ? 2u : 0u] { return ShowBoth(level, first); };
    return {.rules = Rules::Drag(levelAsset, loadedLevel->powerMultiplier, sideBySide),
            .place = std::move(place),
            .player = LaneOf(*loadedLevel->player),
            .competitor = LaneOf(*loadedLevel->competitor),
            .level = levelAsset,
            .bestTime = sideBySide ? Database::FindBestSideBySideResult(levelAsset.OID).value_or(SideBySideResult()).Total()
                                   : Database::FindBestDragResult(levelAsset.OID).value_or(DragResult()).Total(),
            .truck = Generator::Trucks::PlayerTruck.Get(),
            .onGo = [this] { Go(); },
            .onMenu = [this](PauseMenuAction action) { InputPauseDelegate(action); },
            .onOver = {}};
}

void GameModeKnockout::Go() {
    Heat& heat = *knockout->heat;
    OfferPhotos(heat.Race(), [&heat](bool shown) { heat.ShowPanel(shown); });
    if (entry.championshipResults) ReplaySession::SetChampionship(&*entry.championshipResults);
    ReplaySession::SetRound(replayEvent, ++replayRound,
                            ReplaySession::RoundName(std::to_underlying(knockout->fixture.Round())));
}

Task<bool> GameModeKnockout::ShowHeat(Heat& heat, bool mayRetry) {
    heat.Race().KeepTruck();  // for the next race, with its dents
    TruckEngine::SetVolume(0.2f);
    Jukebox::SetVolume(100);
    if (heat.Result().Won()) Crowd::Applause(Crowd::CrowdExcitement::High, 3);
    if (ReplaySession::CanWatch()) ReplayViewer::Offer();
    return ShowHeatResult(endDragRace, heat.Result(), mayRetry);
}

// ---- Between two races

Task<> GameModeKnockout::ShowQualifying(const Fixture& fixture) {
    return ShowQualifyingTable(endQualify, QualifyingOf(fixture, profileTruck.OID, int(endQualify->dragItem.size())));
}

void GameModeKnockout::OnRoundClosed(const Fixture& fixture) {
    if (bracket) bracket->AddClosedRound();
    else bracket.emplace(fixture, profileTruck.OID);
}

Task<> GameModeKnockout::ShowBracket() {
    bracket->endRound->SetVisibility(true);
    co_await Tapped(bracket->endRound->screenButton);
    bracket->Hurry();
    bracket->endRound->SetVisibility(false);
}

void GameModeKnockout::OnJudged(bool goesOn) {
    goesOn ? DragDifficulty::Win(levelAsset.OID) : DragDifficulty::Loss(levelAsset.OID);
}

Task<> GameModeKnockout::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    playing.Stop();
    if (knockout) knockout->heat.reset();
    if (endScreen) endScreen->Finish();
    Generator::UI::ClearAllFromType(Bracket::kGroup);
    CloseArena(typeName);
    co_return;
}

}  // namespace game
