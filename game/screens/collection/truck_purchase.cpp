#include "game/screens/collection/truck_purchase.h"

#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/screens/garage/tier_stats.h"

namespace game::UITruckPurchase {

static bool CanPay(const TruckAsset& truck) { return !truck.isInApp && truck.cost <= Database::profile->cash(); }

void CreatePrompt(const TruckAsset& truck, std::function<void()> OnPurchaseSuccess) {
    if (!CanPay(truck))
        return DialogUtil::ShowInfoDialog(
            LanguageKey::Format("{0}. <color=white>{1}</color>", LanguageKey("Not enough cash"),
                                LanguageKey("You need to compete in some events and earn more cash!")));
    // Named, since the showroom may have moved on to another one
    DialogUtil::ShowConfirmationDialog(
        LanguageKey::Format("<color=#FFC53D>{0}</color>\n\n{1}", truck.displayName,
                            LanguageKey("truck_purchase",
                                        "Are you sure you want this awesome monster truck? \n\nREMEMBER: There are many "
                                        "trucks to choose from!")),
        [truck, then = std::move(OnPurchaseSuccess)] {
            if (PurchaseCashTruck(truck) && then) then();
        });
}

bool PurchaseCashTruck(const TruckAsset& truck) {
    if (Database::IsTruckUnlocked(truck.oid) || !CanPay(truck)) return false;
    Database::SetUnlockedTruck(truck.oid);  // unlocked first: spending saves the game, and both must be saved together
    Database::SpendCash(truck.cost, std::to_string(truck.oid), "truck", truck.displayName);
    return true;
}

}  // namespace game::UITruckPurchase
