#pragma once

#include <optional>

#include "game/data/records/truck_state.h"

// The dents that trucks keep from run to run. Failures are logged: then a truck is sound, or keeps what it had.
namespace game::Database {

std::optional<DamageInfo> GetTruckDamage(int truckOID);
void SaveTruckDamage(int truckOID, DamageInfo damage);  // replaces what was saved before

void CondenseDamageData(DamageInfo&);  // keeps the first hundred hits at most, and leaves out those without a position

}  // namespace game::Database
