#include "game/modes/career/single_events.h"

#include "game/data/records/level_asset.h"
#include "game/data/store/upgrades.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/modes/career/game_mode_freestyle.h"
#include "game/modes/career/game_mode_practice.h"
#include "game/modes/career/knockout/game_mode_knockout.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/shell/game_mode_machine.h"

namespace game {

using enum TruckHorsepowerState;

TruckHorsepowerState CheckPlayerTruckPower(const TruckAsset& truck, const LevelAsset& level) {
    if (Database::FindTruckHorsePower(truck) >= level.requiredPower) return ReachReqPower;
    return Database::FindTruckMaxHorsePower(&truck) >= level.requiredPower ? NotEnoughPower : NotEnoughMaxPower;
}

void StartSingleFreestyle(const LevelAsset& level) {
    GameModeMachine::Instance()->SetMode(std::make_shared<GameModeFreestyle>(level.oid, true, false));
}

void StartSinglePractice(const LevelAsset& level, bool enableWheelDamage) {
    GameModeMachine::Instance()->SetMode(std::make_shared<GameModePractice>(level.oid, enableWheelDamage, false));
}

void StartSingleDrag(const LevelAsset& level, bool enabledVehicles) {
    GameModeMachine::Instance()->SetMode(std::make_shared<GameModeDrag>(level.oid, enabledVehicles, false));
}

static void ShowNotEnoughPwrForSideBySidePrompt(int power, int required) {
    static constexpr char kText[] =
        "Your truck with {0} PWR does not meet the required {1} PWR to play Side by Side event. "
        "Upgrade your truck in the garage to play!";
    DialogUtil::ShowConfirmationDialog(LanguageKey(kText, kText).With(power, required),
                                       [] { GameModeMachine::Instance()->SetMode(std::make_shared<GameModeGarage>()); },
                                       {"Go to Garage", "Go to Garage"}, {"Cancel", "Cancel"});
}

TruckHorsepowerState StartSingleSideBySide(const LevelAsset& level, const TruckAsset& truck) {
    const TruckHorsepowerState state = CheckPlayerTruckPower(truck, level);
    if (state == ReachReqPower) GameModeMachine::Instance()->SetMode(std::make_shared<GameModeSideBySide>(level.oid, false));
    else if (state == NotEnoughPower)
        ShowNotEnoughPwrForSideBySidePrompt(Database::FindTruckHorsePower(truck), level.requiredPower);
    else
        DialogUtil::ShowInfoDialog(
            LanguageKey("not_enough_hp",
                        "Truck does not have enough MAX horsepower! Level requires {0} horsepower, use another truck.")
                .With(level.requiredPower));
    return state;
}

}  // namespace game
