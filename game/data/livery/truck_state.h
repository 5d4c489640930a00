#pragma once

#include "engine/core/bytes.h"

// Everything about a truck except its look: the parts that the player owns for it, those that are fitted, and its damage. A
// painted truck takes all of it along, to its player's other machines and into another career.
namespace game::Database {

engine::Bytes PackTruckState(int truckOID);             // equal trucks give equal bytes
void PutTruckState(int truckOID, engine::Span packed);  // replaces the truck's state. Throws FormatError
void ForgetTruckState(int truckOID);

// Parts of a truck's state that can change separately, even on different machines at the same time. `kFittedPart << type`
// stands for the fitted tier of that UpgradeType.
enum TruckStatePart : int {
    kFittedPart = 1,
    kOwnedParts = 1 << 16,
    kTruckDamage = 1 << 17,
    kWholeTruckState = (1 << 18) - 1
};

// Takes over the truck's state from another machine, except for the parts `ours`. Players keep every tier that they own.
void MergeTruckState(int truckOID, engine::Span packed, int ours);

}  // namespace game::Database
