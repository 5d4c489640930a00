#include "game/shell/modes/game_mode_garage.h"

#include "game/data/records/level_asset.h"
#include "game/driving/vehicle/car_controller.h"

namespace game {

GameModeGarage::GameModeGarage(CarController* truck, std::function<void()> exitAction)
    : GameModeBase("GameModeGarage"), truck(truck), exitAction(std::move(exitAction)) {}

GameModeGarage::GameModeGarage() : GameModeGarage(static_cast<const LevelAsset*>(nullptr), nullptr) {
    ChampionshipInfo::Current = nullptr;
}

GameModeGarage::GameModeGarage(const LevelAsset* level, CarController* truck) : GameModeGarage(truck, {}) {
    LevelAsset::Current = level;
}

GameModeGarage::GameModeGarage(const ChampionshipInfo* championship, CarController* truck) : GameModeGarage(truck, {}) {
    ChampionshipInfo::Current = championshipInfo = championship;
}

}  // namespace game
