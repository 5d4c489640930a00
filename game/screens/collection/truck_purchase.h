#pragma once

#include <functional>

namespace game {

struct TruckAsset;

namespace UITruckPurchase {

// Asks players whether they want it, or tells them that they cannot pay.
void CreatePrompt(const TruckAsset&, std::function<void()> OnPurchaseSuccess);

bool PurchaseCashTruck(const TruckAsset&);  // false, and nothing is spent: the player has it already, or is short of cash

}  // namespace UITruckPurchase
}  // namespace game
