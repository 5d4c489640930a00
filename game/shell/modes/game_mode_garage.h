#pragma once

#include <functional>

#include "game/data/records/championship.h"
#include "game/shell/game_mode_base.h"

namespace game {

struct LevelAsset;
struct TruckAsset;

// The workshop: one truck on its mark, a camera that circles it, and the screen on which the player fits parts and repairs.
class GameModeGarage final : public GameModeBase {
public:
    GameModeGarage();                                               // with the player's truck
    GameModeGarage(const LevelAsset*, CarController* truck);        // after an event, with the truck that drove it
    GameModeGarage(const ChampionshipInfo*, CarController* truck);  // after an event of a championship
    GameModeGarage(CarController* truck, std::function<void()> exitAction);

    bool HasInterstitial() const override { return false; }

private:
    const ChampionshipInfo* championshipInfo = nullptr;
    engine::Ref<CarController> truck;
    std::function<void()> exitAction;
};

}  // namespace game
