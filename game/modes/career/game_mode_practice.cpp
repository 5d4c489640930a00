#include "game/modes/career/game_mode_practice.h"

#include "game/data/records/championship.h"
#include "game/data/records/level_asset.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/vehicle/truck_root.h"

namespace game {

GameModePractice::GameModePractice(int level, bool enableWheelDamage, bool)
    : GameModeArena("GameModePractice", level), enableWheelDamage_(enableWheelDamage) {
    ChampionshipInfo::current = nullptr;
}

void GameModePractice::OnReady(Run& run) { run.Truck().damageController->wheelDamageEnabled = enableWheelDamage_; }

void GameModePractice::OnNewTruck(Run& run) {
    OnReady(run);
    Skip(1, [&run] { run.Begin(); });
}

std::shared_ptr<GameModeBase> GameModePractice::Restarted() const {
    return std::make_shared<GameModePractice>(levelAsset_.oid, enableWheelDamage_, true);
}

}  // namespace game
