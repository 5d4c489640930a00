#include "game/modes/career/game_mode_practice.h"

#include "game/data/records/championship.h"
#include "game/data/records/level_asset.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/start_lights.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/shell/timers.h"

namespace game {

GameModePractice::GameModePractice(int level, bool enableWheelDamage, bool)
    : GameModeArena("GameModePractice", level, false), enableWheelDamage(enableWheelDamage) {
    ChampionshipInfo::Current = nullptr;
}

void GameModePractice::TruckLoaded(CarController& truck) {
    GameModeArena::TruckLoaded(truck);
    truck.trickController->OverTimeAllowed = false;
    truck.damageController->wheelDamageEnabled = enableWheelDamage;
}

void GameModePractice::BeginFreestyle() {
    GameModeArena::BeginFreestyle();
    trick->timer->SetVisibility(false);
    lights->Show(0.25f, 1.5f);
}

void GameModePractice::OnTruckReloaded(CarController& fresh) {
    GameModeArena::OnTruckReloaded(fresh);
    Skip(1, [this] { VersusCameraOne(); });
}

std::shared_ptr<GameModeBase> GameModePractice::Restarted() const {
    return std::make_shared<GameModePractice>(levelAsset.OID, enableWheelDamage, true);
}

}  // namespace game
