#include "game/modes/career/game_mode_arena.h"

#include "engine/scene/transform.h"
#include "game/data/records/level_asset.h"
#include "game/data/records/truck_asset.h"
#include "game/levels/objects/level.h"
#include "game/modes/career/career_event.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/run/player_truck.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/jukebox.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

GameModeArena::GameModeArena(std::string typeName, int level)
    : GameModeBase(std::move(typeName)), levelAsset_(CareerLevel(level)), player_(ProfileTruck()) {
    LevelAsset::current = &levelAsset_;
}

Task<> GameModeArena::Open(GameModeMachine&) {
    Jukebox::NextTrack();
    Jukebox::SetVolume(Jukebox::kEventVolume);
    const Ref<Level> level = co_await OpenArena(levelAsset_.prefab, typeName);
    level->Initialise(EventInfoType::Freestyle, false, true);
    OnLevel(*level);
    run.emplace(*this, Rules(),
                RunPlace{.start = RunPlace::Pose::On(*level->freestyleStartPosition),
                         .arenaCameras = level->levelCameras.front()->Parent(),
                         .flight = [level] { return LookAtPlayer(level); },
                         .level = &levelAsset_});
    run->Begin();
}

void GameModeArena::ManualUpdate(GameModeMachine&) {
    if (run) run->Update();
}

void GameModeArena::OnGo(Run& run) { OfferPhotos(run); }

void GameModeArena::OnMenu(Run& run, PauseMenuAction action) {
    GameModeMachine& machine = *GameModeMachine::Instance();
    if (action == PauseMenuAction::MainMenu) machine.SetMode(std::make_shared<GameModeMainMenu>(player_.oid));
    if (action == PauseMenuAction::Restart) machine.SetMode(Restarted());
    if (action == PauseMenuAction::EndRun) run.GiveUp();
}

PauseLoss GameModeArena::WouldLose(Run&, PauseMenuAction) { return {}; }

Task<> GameModeArena::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    run.reset();
    CloseArena(typeName);
    co_return;
}

}  // namespace game
