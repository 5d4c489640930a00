#pragma once

#include <functional>

namespace game {

struct TruckAsset;

namespace UITruckPurchase {

// Asks the player whether they want to buy the truck, or tells them that they can't pay for it.
void CreatePrompt(const TruckAsset&, std::function<void()> OnPurchaseSuccess);

bool PurchaseCashTruck(const TruckAsset&);  // false, and nothing is spent: the player has it already, or is short of cash

}  // namespace UITruckPurchase
}  // namespace game
