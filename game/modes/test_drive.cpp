#include "game/modes/test_drive.h"

#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/records/database_assets.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/run/player_truck.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

void TestDrive::OnStart() { StartRoutine(Begin()); }

Task<> TestDrive::Begin() {
    co_await Scenes::Load(level, LoadMode::Add);
    const SceneObject* start = Find::ByName("FreestyleStart");
    PlaceTruck(start ? start->GetTransform() : GetTransform());
}

void TestDrive::PlaceTruck(const Transform& start) {
    const TruckAsset* const asset = DatabaseAssets::TryGetTruck(truckOID);
    if (!asset) return Log::Error("There is no truck " + std::to_string(truckOID), this);

    truck = &Generator::Trucks::Create("player", *asset, start.Position(), start.Rotation());
    truck->truckUpgrades->Initialise();
    truck->TruckInfo = nullptr;  // with 600 hp, then. This one's 1600 are too much for a first drive
    auto& hud =
        Generator::UI::CreateImmediate("ui_button_drive", "TestDrive", "ui_button_drive").Get<UIButtonDrive>()->Hud();
    pauseTapped = hud.PauseTapped.Add([] { UIPause::SetPaused(true); });
    if (Camera* opening = Camera::Main()) Destroy(&opening->GetObject());  // it showed how the arena came
    const SceneObject* const places = Find::ByName("LevelCameras");
    SetUpPlayerTruck(*truck, start, places ? &places->GetTransform() : nullptr, nullptr);
    HandOverToPlayer(*truck, nullptr)->AllowInput = true;
    auto* tricks = Generator::UI::CreateImmediate("ui_trick", "TestDrive", "ui_trick").Get<UITrick>();
    tricks->Initialise(*truck);
    tricks->SetVisibility(true);
    MakePauseMenu();
}

void TestDrive::MakePauseMenu() {
    auto& menu =
        *Generator::UI::CreateImmediate("ui_pause", "TestDrive", "ui_pause").Get<UIPause>(Where::Below, Inactive::Include);
    UIPause::ShowEndRun(false);  // it has no end, and there is no main menu
    menu.MainMenu().GetObject().SetActive(false);
    UIPause::SetDelegate([home = GetObject().InScene().Path()](PauseMenuAction action) {
        if (action == PauseMenuAction::Restart) Scenes::Load(home, LoadMode::Replace).Forget();
    });
}

void TestDrive::Describe(Type<TestDrive>& t) {
    t.Name("TestDrive").Base<Behaviour>();
    t.Field("level", &TestDrive::level);
    t.Field("truckOID", &TestDrive::truckOID);
}

}  // namespace game
