#include "game/modes/career/game_mode_arena.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/input/input.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/levels.h"
#include "game/data/store/trucks.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/start_lights.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/core/player_actions.h"
#include "game/levels/objects/level.h"
#include "game/modes/career/career_event.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/run/player_truck.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/jukebox.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using enum GameModeFreestyleState;

static constexpr const char* kPans[] = {"Pan 1", "Pan 2"};  // the cameras that show the arena before the start

GameModeArena::GameModeArena(std::string typeName, int level, bool keepsDamage)
    : GameModeBase(std::move(typeName)), levelAsset(CareerLevel(level)), player(ProfileTruck()), keepsDamage(keepsDamage) {
    LevelAsset::Current = &levelAsset;
}

GameModeArena::~GameModeArena() { Log::Info(typeName + " Destroyed"); }

// ---- Before the start

Task<> GameModeArena::Open(GameModeMachine& machine) {
    co_await GameModeBase::Open(machine);
    State = None;
    Jukebox::NextTrack();
    Jukebox::SetVolume(80);
    const Ref<Level> level = co_await OpenArena(levelAsset.prefab, typeName);
    CreateDisplays();
    LevelLoaded(*level);
    VersusCameraOne();
}

void GameModeArena::CreateDisplays() {
    pauseTapped = CreateDriveControls();
    UIPause::SetDelegate([this](PauseMenuAction action) { InputPauseDelegate(action); });  // one can pause at any time
    trick = Generator::UI::CreateImmediate("ui_trick", typeName, "ui_trick").Get<UITrick>();
    trick->SetVisibility(false);
}

void GameModeArena::LevelLoaded(Level& level) {
    loadedLevel = &level;
    level.Initialise(EventInfoType::Freestyle, false, true);
    const Transform& start = *level.freestyleStartPosition;
    Generator::Trucks::Create(
        "player", player, start.Position(), Heading(start),
        {.callBack = [this](CarController& truck, int) { TruckLoaded(truck); }, .loadDamage = keepsDamage});
}

void GameModeArena::TruckLoaded(CarController& truck) {
    controller = &truck;
    SetUpPlayerTruck(truck, *loadedLevel->freestyleStartPosition, loadedLevel->levelCameras.front()->Parent(), &levelAsset);
}

void GameModeArena::VersusCameraOne() {
    State = StartingCameras;
    Pan(0, 1, &GameModeArena::VersusCameraTwo);
}

void GameModeArena::VersusCameraTwo() { Pan(1, 0, &GameModeArena::BeginFreestyle); }

void GameModeArena::Pan(std::size_t pan, float delay, void (GameModeArena::*then)()) {
    PanCamera(kPans[pan], *loadedLevel, pan, pan + 2, delay, [self = weak_from_this(), then] {
        const auto mode = std::static_pointer_cast<GameModeArena>(self.lock());
        if (mode && State == StartingCameras) (mode.get()->*then)();
    });
}

void GameModeArena::ManualUpdate(GameModeMachine&) {
    if (State != StartingCameras || UIPause::IsPaused()) return;
    const bool tapped = std::ranges::count(Input::Touches(), TouchPhase::Began, &Touch::phase) > 0;
    if (!tapped && !PlayerActions::Select.IsDown()) return;
    SoundManager::Play("TAP");
    BeginFreestyle();
}

void GameModeArena::BeginFreestyle() {
    State = Freestyle;
    trick->SetVisibility(true);
    UIButtonDrive::SetVisible(true);
    iphone = HandOverToPlayer(*controller, this);
    for (const char* pan : kPans) Generator::Cameras::Remove(pan);

    if (lights) Destroy(&lights->GetObject());  // of the start before a repair
    lights = Generator::UI::CreateImmediate("ui_lights", typeName, "ui_lights").Get<UILightSimple>();
    lights->PlaceOverLeftButtons();
    lights->AddLightChangedDelegate([this](UILightSimple::Lights now) {
        if (now == UILightSimple::Lights::Go) StartFreestyle();
    });
    lights->Set(UILightSimple::Lights::None);
}

// ---- The run

void GameModeArena::StartFreestyle() {
    UIButtonDrive::Instance()->SetScreenshot([this] { Screenshot(); });
    iphone->AllowInput = true;
    lights->Hide(0.5f, 1.5f);
    trick->Initialise(*controller);
}

void GameModeArena::Respawn() {
    if (controller) controller->Respawn(true);
}

void GameModeArena::OnTruckWillReload(CarController& old) {
    reloadTCS = old.GetTractionControl();
    reloadAllowInput = iphone && iphone->AllowInput;
}

void GameModeArena::OnTruckReloaded(CarController& fresh) {
    TruckLoaded(fresh);
    iphone = HandOverToPlayer(fresh, this);
    iphone->AllowInput = reloadAllowInput;
    iphone->SetDefaultTCSState(reloadTCS);
    trick->Initialise(fresh);
}

void GameModeArena::Screenshot() {
    UIButtonDrive::SetVisible(false);
    trick->SetVisibility(false);
    lights->Stop();
    iphone->OnResetThrottleAndSteer();
    OpenPhotoScreen([] { UIButtonDrive::SetVisible(true), UITrick::SetVisible(true); }, {});
}

// ---- Leaving

void GameModeArena::InputPauseDelegate(PauseMenuAction action) {
    GameModeMachine& machine = *GameModeMachine::Instance();
    if (action == PauseMenuAction::MainMenu) machine.SetMode(std::make_shared<GameModeMainMenu>(player.OID));
    if (action == PauseMenuAction::Restart) machine.SetMode(Restarted());
    if (action == PauseMenuAction::EndRun) EndRun();
}

Task<> GameModeArena::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    State = None;
    pauseTapped.End();
    Generator::Trucks::Remove(controller.Get(), keepsDamage);
    CloseArena(typeName);
    co_return;
}

}  // namespace game
