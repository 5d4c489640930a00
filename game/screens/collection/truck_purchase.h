#pragma once

#include <functional>

namespace game {

struct TruckAsset;

namespace UITruckPurchase {

// Asks the player whether he wants it, or tells him that he cannot pay.
void CreatePrompt(const TruckAsset&, std::function<void()> OnPurchaseSuccess);

bool PurchaseCashTruck(const TruckAsset&);  // false, and nothing is spent: it is his already, or his cash is short

}  // namespace UITruckPurchase
}  // namespace game
