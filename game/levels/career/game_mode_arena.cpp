#include "game/levels/career/game_mode_arena.h"

#include <algorithm>

#include "engine/input/input.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/tween.h"
#include "game/data/store/database.h"
#include "game/data/store/levels.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/cameras/camera_static.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/start_lights.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/levels/career/player_truck.h"
#include "game/levels/objects/level.h"
#include "game/shell/factory/cameras.h"
#include "game/shell/factory/generator.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/modes/game_mode_garage.h"
#include "game/shell/modes/game_mode_main_menu.h"
#include "game/shell/player_actions.h"
#include "game/shell/sound_manager.h"
#include "game/ui/menus/jukebox.h"
#include "game/ui/menus/pause_menu.h"
#include "game/ui/post_run/post_run_screen.h"

using namespace engine;

namespace game {

using enum GameModeFreestyleState;

static constexpr const char* kDriveGroup = "ui_button_drive";
static constexpr const char* kPans[] = {"Pan 1", "Pan 2"};  // the cameras that show the arena before the start

template <class T> static T& Known(T* found, const char* what, int oid) {
    if (!found) throw ArgumentError(std::string("There is no ") + what + " " + std::to_string(oid), what);
    return *found;
}

GameModeArena::GameModeArena(std::string typeName, int level, bool keepsDamage)
    : GameModeBase(std::move(typeName)),
      levelAsset(Known(Database::Level(level), "level", level)),
      player(Known(Database::Truck(Database::profile->truck), "truck", Database::profile->truck)),
      keepsDamage(keepsDamage) {
    LevelAsset::Current = &levelAsset;
}

// ---- Before the start

Task<> GameModeArena::Open(GameModeMachine& machine) {
    co_await GameModeBase::Open(machine);
    State = None;
    Jukebox::NextTrack();
    Jukebox::SetVolume(80);
    Level* const level = Level::In(co_await Generator::Levels::Create(levelAsset.prefab, typeName));
    if (!level) throw Error("The arena " + levelAsset.prefab + " has no level");
    CreateDisplays();
    LevelLoaded(*level);
    VersusCameraOne();
}

void GameModeArena::CreateDisplays() {
    using Generator::UI;
    auto& controls = *UI::CreateImmediate("ui_button_drive", kDriveGroup, "ui_button_drive").Get<UIButtonDrive>();
    controls.SetVisibility(false);
    pauseTapped = controls.Hud().PauseTapped.Add([] { UIPause::SetPaused(true); });
    UI::CreateImmediate("ui_pause", kDriveGroup, "ui_pause");
    trick = UI::CreateImmediate("ui_trick", typeName, "ui_trick").Get<UITrick>();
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
    const Transform &from = *loadedLevel->startingCamerasStartPoint.at(pan),
                    &to = *loadedLevel->startingCamerasEndPoint.at(pan + 2);
    Transform& camera = Generator::Cameras::CreateStatic(kPans[pan], *loadedLevel, nullptr, 70, false).GetTransform();
    camera.SetPose(from.Position(), from.Rotation());
    Generator::Cameras::EnableCamera(kPans[pan]);
    const ui::TweenOptions options{.seconds = loadedLevel->startingCameraSpeed, .ease = ui::Ease::Linear, .delay = delay};
    ui::MoveTo(camera, to.Position(), options);
    ui::TurnTo(camera, to.Rotation(), options, [self = weak_from_this(), then] {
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
    UIPause::SetDelegate([this](PauseMenuAction action) { InputPauseDelegate(action); });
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
    OpenPhotoScreen([] { UIButtonDrive::SetVisible(true), UITrick::SetVisible(true); }, false);
}

void GameModeArena::OpenPhotoScreen(std::function<void()> then, bool withScore) {
    auto& orbit = dynamic_cast<CameraRotate&>(*Generator::Cameras::Find("Auto Rotate"));
    PostRunScreen::Open(std::move(then), orbit, withScore ? std::vector<Menu*>{trick.Get()} : std::vector<Menu*>());
}

// ---- Leaving

void GameModeArena::InputPauseDelegate(PauseMenuAction action) {
    GameModeMachine& machine = *GameModeMachine::Instance();
    if (action == PauseMenuAction::MainMenu) machine.SetMode(std::make_shared<GameModeMainMenu>(player.OID));
    if (action == PauseMenuAction::Restart) machine.SetMode(Restarted());
    if (action == PauseMenuAction::EndRun) EndRun();
}

void GameModeArena::BacktoMenu() {
    const ChampionshipInfo* const championship = ChampionshipInfo::Current;
    GameModeMachine::Instance()->SetMode(championship ? std::make_shared<GameModeGarage>(championship, controller.Get())
                                                      : std::make_shared<GameModeGarage>(&levelAsset, controller.Get()));
}

Task<> GameModeArena::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    State = None;
    PostRunScreen::Dismiss();
    if (GameModeMachine::IsPaused()) GameModeMachine::Pause(false);
    pauseTapped.End();
    UIPause::RemoveDelegate();
    Generator::Trucks::Remove(controller.Get(), keepsDamage);
    Generator::Trucks::ClearAll();
    Generator::Cameras::ClearAll();
    Generator::Levels::ClearAll();
    Generator::UI::ClearAllFromType(kDriveGroup);
    Generator::UI::ClearAllFromType(typeName);
    co_return;
}

}  // namespace game
