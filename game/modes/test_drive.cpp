#include "game/modes/test_drive.h"

#include "engine/core/log.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/records/database_assets.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

void TestDrive::OnStart() { StartRoutine(Begin()); }

Task<> TestDrive::Begin() {
    co_await Scenes::Load(level, LoadMode::Add);
    const TruckAsset* const asset = DatabaseAssets::TryGetTruck(truckOID);
    if (!asset) co_return Log::Error("There is no truck " + std::to_string(truckOID), this);

    const SceneObject *const start = Find::ByName("FreestyleStart"), *const cameras = Find::ByName("LevelCameras");
    const RunPlace place{.start = RunPlace::Pose::On(start ? start->GetTransform() : GetTransform()),
                         .arenaCameras = cameras ? &cameras->GetTransform() : nullptr};
    TruckRoot& truck = Generator::Trucks::Create("player", *asset, place.start.position, place.start.rotation);
    truck.truckUpgrades->Initialise();
    // without its own data, the truck has 600 hp; its own 1600 would be too much for a first drive
    truck.truckInfo = nullptr;
    // The camera that showed the arena while it was loading
    if (Camera* opening = Camera::Main()) Destroy(&opening->GetObject());
    run_.emplace(*this, Rules::TestDrive(), place, &truck);
    run_->Begin();
}

void TestDrive::OnUpdate() {
    if (run_) run_->Update();
}

void TestDrive::OnReady(Run&) {
    UIPause::ShowEndRun(false);  // a test drive has no end, and there is no main menu to return to
    Find::First<UIPause>(Inactive::Include)->MainMenu().GetObject().SetActive(false);
}

PauseLoss TestDrive::WouldLose(Run&, PauseMenuAction) { return {}; }

void TestDrive::OnMenu(Run&, PauseMenuAction action) {
    if (action == PauseMenuAction::Restart) Scenes::Load(GetObject().InScene().Path(), LoadMode::Replace).Forget();
}

void TestDrive::Describe(Type<TestDrive>& t) {
    t.Name("TestDrive").Base<Behaviour>();
    t.Field("level", &TestDrive::level);
    t.Field("truckOID", &TestDrive::truckOID);
}

}  // namespace game
