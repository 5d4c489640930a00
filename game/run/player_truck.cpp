#include "game/run/player_truck.h"

#include "engine/render/light.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/rendering/projected_shadow.h"
#include "game/shell/generator.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

Quat Heading(const Transform& place) { return Quat::Euler({0, place.Rotation().Angles().y, 0}); }

void ThrowShadow(CarController& truck) {
    Light* const sun = Lighting::Sun();
    ProjectedShadow::CreateOrRetarget(&truck.GetTransform(), sun ? &sun->GetTransform() : nullptr, Quality::ShadowSettings(),
                                      false);
}

static void Place(CarController& truck, const Transform& start, const LevelAsset* level) {
    Generator::Trucks::PlayerTruck = &truck;
    truck.truckUpgrades->Initialise();
    truck.Initialise(true, level);
    truck.MoveToGround(start.Position(), Heading(start));
    truck.SettleOnSprings();
    ThrowShadow(truck);
}

void SetUpPlayerTruck(CarController& truck, const Transform& start, const Transform* levelCameras, const LevelAsset* level) {
    Place(truck, start, level);
    if (levelCameras) SettingsGame::CreateCameras(truck, *levelCameras, false);
    else SettingsGame::CreateCameras(truck, std::span<const Vec3>(), false);
}

void SetUpPlayerTruck(CarController& truck, const Transform& start, std::span<const Vec3> tvCameras) {
    Place(truck, start, nullptr);
    SettingsGame::CreateCameras(truck, tvCameras, false);
}

std::shared_ptr<InputiPhone> HandOverToPlayer(CarController& truck, IRespawnMode* mode) {
    auto driver = std::make_shared<InputiPhone>(InputMode::Tap, InputMode::Tap);
    driver->gameMode = mode;
    truck.AddController(driver);
    driver->Initialise(truck);
    truck.ChangePreferredCamera();
    truck.trickController->Enable();
    return driver;
}

}  // namespace game
