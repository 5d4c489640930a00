#pragma once

#include "engine/core/bytes.h"

// What a truck is besides its look: the parts that it has, those that are fitted, and its damage. For a painted truck all of
// it goes where the truck goes: to its player's other machines, and into another career.
namespace game::Database {

engine::Bytes PackTruckState(int truckOID);             // equal trucks give equal bytes
void PutTruckState(int truckOID, engine::Span packed);  // in place of what it was. Throws a FormatError
void ForgetTruckState(int truckOID);

}  // namespace game::Database
