#include "game/run/player_truck.h"

#include "engine/core/error.h"
#include "engine/core/lifecycle.h"
#include "engine/physics/body.h"
#include "engine/render/light.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/rendering/projected_shadow.h"
#include "game/online/backend/home_server.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

// Careers also count what comes before the start, and their results.
static const StartupHook tellServers{Startup::Earliest, [] {
                                         HomeServer::isDriving = [] {
                                             const GameModeMachine* const machine = GameModeMachine::Instance();
                                             return InputiPhone::instance ||
                                                    (machine && machine->mode && machine->mode->IsGameplayMode());
                                         };
                                     }};

TruckAsset& ProfileTruck() {
    TruckAsset* const truck = Database::Truck(Database::profile->truck);
    if (!truck) throw ArgumentError("There is no truck " + std::to_string(Database::profile->truck), "truck");
    return *truck;
}

Quat Heading(const Transform& place) { return Quat::Euler({0, place.Rotation().Angles().y, 0}); }

void ThrowShadow(TruckRoot& truck) {
    Light* const sun = Lighting::Sun();
    ProjectedShadow::CreateOrRetarget(&truck.GetTransform(), sun ? &sun->GetTransform() : nullptr, Quality::ShadowSettings(),
                                      false);
}

void WashTyres(const TruckRoot& truck, float dustLeft) {
    for (const Wheel* wheel : truck.GetAll<Wheel>(Where::Below)) {
        Renderer* const tyre = wheel->tireModel ? wheel->tireModel->Get<Renderer>(Where::Below) : nullptr;
        if (!tyre) continue;
        Values clean = tyre->Overrides();
        clean.Set(Property("_Dusty"), dustLeft);
        tyre->SetOverrides(clean);
    }
}

void SetUpPlayerTruck(TruckRoot& truck, Vec3 start, Quat heading, TvCameras places, const LevelAsset* level) {
    Generator::Trucks::playerTruck = &truck;
    truck.truckUpgrades->Initialise();
    truck.Initialise(true, level);
    truck.MoveToGround(start, heading);
    truck.placement->StandStill();  // else it would start as it ended the last race: in reverse, or with spinning wheels
    truck.SettleOnSprings();
    ThrowShadow(truck);
    if (const auto* const arena = std::get_if<const Transform*>(&places)) SettingsGame::CreateCameras(truck, **arena, false);
    else SettingsGame::CreateCameras(truck, std::get<0>(places), false);
}

std::shared_ptr<InputiPhone> HandOverToPlayer(TruckRoot& truck, IRespawnMode* mode) {
    auto driver = std::make_shared<InputiPhone>(InputMode::Tap, InputMode::Tap);
    driver->gameMode = mode;
    truck.AddController(driver);
    driver->Initialise(truck);
    truck.cameras->ChangePreferredCamera();
    truck.trickController->Enable();
    return driver;
}

void InputPullUp::Press(TruckRoot& truck, Pedals& ofTruck) { ofTruck = PullUp(truck); }

}  // namespace game
