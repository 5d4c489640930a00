#pragma once

#include "engine/core/bytes.h"

// What a truck is besides its look: the parts that it has, those that are fitted, and its damage. For a painted truck all of
// it goes where the truck goes: to its player's other machines, and into another career.
namespace game::Database {

engine::Bytes PackTruckState(int truckOID);             // equal trucks give equal bytes
void PutTruckState(int truckOID, engine::Span packed);  // in place of what it was. Throws a FormatError
void ForgetTruckState(int truckOID);

// What can change on one machine while another changes the rest. The lower bits: which tier of that UpgradeType is fitted.
enum TruckStatePart : int {
    kFittedPart = 1,
    kOwnedParts = 1 << 16,
    kTruckDamage = 1 << 17,
    kWholeTruckState = (1 << 18) - 1
};

// Takes what another machine has made of the truck, but keeps these parts as they are here. Nobody loses a tier they own.
void MergeTruckState(int truckOID, engine::Span packed, int ours);

}  // namespace game::Database
