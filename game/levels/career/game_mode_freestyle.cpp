#include "game/levels/career/game_mode_freestyle.h"

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/render/graphics.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/tween.h"
#include "game/data/records/level_asset.h"
#include "game/data/records/truck_asset.h"
#include "game/data/store/championships.h"
#include "game/data/store/database.h"
#include "game/data/store/levels.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/camera_static.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/hud/labels.h"
#include "game/driving/hud/start_lights.h"
#include "game/driving/hud/timers.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/names.h"
#include "game/levels/career/truck_view.h"
#include "game/levels/objects/level.h"
#include "game/shell/factory/cameras.h"
#include "game/shell/factory/generator.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/player_actions.h"
#include "game/shell/time_texts.h"
#include "game/ui/menus/jukebox.h"
#include "game/ui/menus/pause_menu.h"

using namespace engine;
using namespace engine::ui;
using engine::ui::sprite::Label;

namespace game {

using enum GameModeFreestyleState;

static constexpr const char *kGroup = "GameModeFreestyle", *kDriveGroup = "ui_button_drive";
static constexpr const char* kPans[] = {"Pan 1", "Pan 2"};  // the cameras that show the arena before the start
static constexpr int kOpponents = 11;

static const LevelAsset& KnownLevel(int oid) {
    if (const LevelAsset* level = Database::Level(oid)) return *level;
    throw ArgumentError("There is no level " + std::to_string(oid), "level");
}

GameModeFreestyle::GameModeFreestyle(int level, bool cameraPan, bool allowUnlocking, bool firstEvent)
    : GameModeBase("GameModeFreestyle"),
      levelAsset(KnownLevel(level)),
      skipCameraPan(cameraPan),
      allowUnlocking(allowUnlocking),
      firstEvent(firstEvent) {
    LevelAsset::Current = &levelAsset;
    player = Database::Truck(Database::profile->truck);
    competitors = Database::Trucks(kOpponents, true, player);
    Database::SetDifficulties(competitors);
}

// ---- Before the start

Task<> GameModeFreestyle::Open(GameModeMachine&) {
    Jukebox::NextTrack();
    Jukebox::SetVolume(80);
    co_await Generator::Levels::Create(levelAsset.prefab, typeName);
    Level* const level = Find::First<Level>();
    if (!level) throw Error("The arena " + levelAsset.prefab + " has no level");

    Generator::UI::CreateImmediate("ui_button_drive", kDriveGroup, "ui_button_drive")
        .Get<UIButtonDrive>()
        ->SetVisibility(false);
    trick = Generator::UI::CreateImmediate("ui_trick", kGroup, "ui_trick").Get<UITrick>();
    trick->SetVisibility(false);
    endScreen = Generator::UI::CreateImmediate("ui_end_screen", kGroup, "ui_end_screen").Get<UIEndScreen>();
    endScreen->SetVisibility(false);
    auto& pause = Generator::UI::CreateImmediate("ui_pause", kDriveGroup, "ui_pause");
    pause.Get<UIPause>(Where::Below, Inactive::Include)->MainMenu().GetObject().SetActive(false);  // there is none yet
    pauseTapped = UIButtonDrive::Instance()->Hud().PauseTapped.Add([] { UIPause::SetPaused(true); });
    LevelLoaded(*level);
    VersusCameraOne();
}

static Quat Heading(const Transform& place) { return Quat::Euler({0, place.Rotation().Angles().y, 0}); }

void GameModeFreestyle::LevelLoaded(Level& level) {
    loadedLevel = &level;
    level.Initialise(EventInfoType::Freestyle, false, true);
    std::vector<TruckAsset*> others = competitors;
    std::erase(others, player);
    if (!Graphics::Facts().software) level.ShowLineup(others);  // eleven trucks are too much for a processor to draw
    const Transform& start = *level.freestyleStartPosition;
    // Each run has a sound truck as long as there is no garage to repair it in.
    TruckLoaded(Generator::Trucks::Create("player", *player, start.Position(), Heading(start)));
}

void GameModeFreestyle::TruckLoaded(CarController& truck) {
    controller = &truck;
    Generator::Trucks::PlayerTruck = &truck;
    truck.Initialise(true);
    const Transform& start = *loadedLevel->freestyleStartPosition;
    truck.MoveToGround(start.Position(), Heading(start));
    truck.SettleOnSprings();
    ViewTruck(truck, loadedLevel->levelCameras.front()->Parent());
    for (const std::size_t pan : {0, 1}) {
        const Transform& from = *loadedLevel->startingCamerasStartPoint.at(pan);
        CameraBase& camera = Generator::Cameras::CreateStatic(kPans[pan], *loadedLevel, nullptr, 70, false);
        camera.GetTransform().SetPose(from.Position(), from.Rotation());
    }
}

void GameModeFreestyle::VersusCameraOne() {
    State = StartingCameras;
    Pan(0, 1, &GameModeFreestyle::VersusCameraTwo);
}

void GameModeFreestyle::VersusCameraTwo() { Pan(1, 0, &GameModeFreestyle::BeginFreestyle); }

void GameModeFreestyle::Pan(std::size_t pan, float delay, void (GameModeFreestyle::*then)()) {
    CameraBase* const camera = Generator::Cameras::Find(kPans[pan]);
    if (State != StartingCameras || !camera) return;
    Generator::Cameras::EnableCamera(kPans[pan]);
    const Transform& end = *loadedLevel->startingCamerasEndPoint.at(pan + 2);
    const TweenOptions options{.seconds = loadedLevel->startingCameraSpeed, .ease = Ease::Linear, .delay = delay};
    MoveTo(camera->GetTransform(), end.Position(), options);
    TurnTo(camera->GetTransform(), end.Rotation(), options, [self = weak_from_this(), then] {
        const auto mode = std::static_pointer_cast<GameModeFreestyle>(self.lock());
        if (mode && State == StartingCameras) (mode.get()->*then)();
    });
}

// The pan is over, or was skipped.
void GameModeFreestyle::BeginFreestyle() {
    if (State != StartingCameras) return;
    UIPause::SetDelegate([this](PauseMenuAction action) { InputPauseDelegate(action); });
    State = Freestyle;
    for (const char* pan : kPans) Generator::Cameras::DisableCamera(pan);
    controller->ChangePreferredCamera();
    trick->SetVisibility(true);

    lights = Generator::UI::CreateImmediate("ui_lights", kGroup, "ui_lights").Get<UILightSimple>();
    lights->PlaceOverLeftButtons();
    lights->AddLightChangedDelegate([this](UILightSimple::Lights now) {
        if (now == UILightSimple::Lights::Go) StartFreestyle();
    });
    lights->Set(UILightSimple::Lights::None);
    lights->Show(0.5f, 1);

    iphone = std::make_shared<InputiPhone>(InputMode::Tap, InputMode::Tap);
    controller->AddController(iphone);
    UIButtonDrive::Instance()->SetVisibility(true);
    UIButtonDrive::Instance()->Hud().SetVisible(DriveControl::Respawn, false);
    iphone->Initialise(*controller);
    iphone->AllowInput = false;

    timer = trick->timer;
    timeUp = timer->timerEvent.Add([this](UITimerEventEnum event) {
        if (event == UITimerEventEnum::Stopped) End();
    });
    timer->TimerText()->Set(TimeHelperS::MMSS(float(levelAsset.allowedTime)));
    controller->trickController->Enable();
}

// ---- The run

void GameModeFreestyle::StartFreestyle() {
    iphone->AllowInput = true;
    lights->Hide(0.5f, 1.5f);
    Delay(0.5f, [] {
        if (auto* controls = UIButtonDrive::Instance()) controls->Hud().SetVisible(DriveControl::Respawn, true);
    });
    timer->StartTimer(levelAsset.allowedTime, false);
    trick->Initialise(*controller);
}

void GameModeFreestyle::ManualUpdate(GameModeMachine&) {
    const bool tapped =
        std::ranges::any_of(Input::Touches(), [](const Touch& touch) { return touch.phase == TouchPhase::Began; });
    if (!tapped && !PlayerActions::Select.IsDown()) return;
    if (State == StartingCameras) BeginFreestyle();
    else if (State == AddingScore) Continue();
}

void GameModeFreestyle::Respawn() {
    if (controller) controller->Respawn(true);
}

// ---- After it

void GameModeFreestyle::End() {
    controller->trickController->StickTrick();
    State = Screenshot;
    controller->AddController(std::make_shared<InputNone>());
    timer->SetVisibility(false);
    UIButtonDrive::Instance()->SetVisibility(false);
    trick->EndScore();
    EndFreestyle();
}

static void CountTopThree() {
    constexpr const char* kKey = "TOP_3_WINS";
    Preferences::Set(kKey, Preferences::Int(kKey) + 1);
    Preferences::Save();
}

void GameModeFreestyle::EndFreestyle() {
    if (State == AddingScore || !timer) return;
    timeUp.End();
    State = AddingScore;
    trick->SetVisibility(false);

    const TrickMachine& tricks = *controller->trickController;
    const FreestyleResults event(0, levelAsset.OID);
    const FreestyleRanking ranking = RankFreestyle(levelAsset, competitors, *player, forfeit ? 0 : tricks.Total, event);
    Database::SetFreestyleScore(ranking.player);
    const int next = levelAsset.OID + 1;
    if (ranking.playerPosition == 0 && allowUnlocking && Database::Level(next))
        levelUnlocked = Database::SetUnlockedLevel(next);
    if (ranking.playerPosition < 3 && !firstEvent) CountTopThree();
    ShowResults(ranking, FreestyleWinnings(levelAsset, ranking.player, tricks.StuckTricks));
}

void GameModeFreestyle::ShowResults(const FreestyleRanking& ranking, const Winnings& winnings) {
    endScreen->SetVisibility(true);
    endScreen->ShowWinnings(winnings.money, winnings.sponsor, controller->damageController->Total(), "freestyle");
    endScreen->OnCheckRacePosition(int(ranking.playerPosition) + 1);
    if (ranking.playerPosition == 0) endScreen->pos = 1;

    UIEndPositions& table = *endScreen->positions;
    const std::size_t first =
        std::clamp<std::size_t>(ranking.playerPosition, 2, 9) - 2;  // the player's row is among the five
    for (std::size_t i = 0; i < table.item.size(); i++) ShowRow(*table.item[i], ranking, first + i);
    const bool winnerHidden = ranking.playerPosition >= 3;
    table.first->GetObject().SetActive(winnerHidden);
    if (winnerHidden) ShowRow(*table.first, ranking, 0);
}

static std::string Amount(int number) { return number ? Grouped(number) : "0"; }

void GameModeFreestyle::ShowRow(UIEndPosition& row, const FreestyleRanking& ranking, std::size_t place) const {
    const FreestyleResult& result = ranking.results.at(place);
    for (Label* label : {row.position.Get(), row.score.Get(), row.points.Get()})
        label->SetColour(result.isPlayer ? Colour{1, 1, 0, 1} : Colour::White());
    const auto earnings = std::min<std::size_t>(std::size_t(result.position - 1), levelAsset.positionEarnings.size() - 1);
    row.position->Set(ToFormattedOrdinal(int(place) + 1));
    row.score->Set(Database::Truck(result.truck)->displayName);
    row.points->Set(Amount(result.points));
    row.cash->Set("$" + Amount(levelAsset.positionEarnings[earnings]));
}

void GameModeFreestyle::InputPauseDelegate(PauseMenuAction action) {
    if (action == PauseMenuAction::Restart) Start(levelAsset.OID);
    if (action != PauseMenuAction::EndRun) return;
    forfeit = true;
    lights->Stop();
    controller->AddController(std::make_shared<InputNone>());
    controller->trickController->CancelTrick();
    controller->trickController->Disable();
    UIButtonDrive::Instance()->SetVisibility(false);
    EndFreestyle();
}

void GameModeFreestyle::Start(int level) {
    GameModeMachine::Instance()->SetMode(std::make_shared<GameModeFreestyle>(level, true, true, false));
}

// To the next run, until there is a garage to go to.
void GameModeFreestyle::Continue() { Start(levelAsset.OID + (levelUnlocked ? 1 : 0)); }

Task<> GameModeFreestyle::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    if (endScreen) endScreen->Finish();
    timeUp.End();
    pauseTapped.End();
    UIPause::RemoveDelegate();
    if (controller) controller->DeInitialise();
    Generator::Trucks::ClearAll();
    Generator::Cameras::ClearAll();
    Generator::Levels::ClearAll();
    Generator::UI::ClearAllFromType(kDriveGroup);
    Generator::UI::ClearAllFromType(kGroup);
    co_return;
}

}  // namespace game
