#pragma once

#include <vector>

#include "engine/core/bytes.h"
#include "game/data/records/unlocks.h"

// Painted trucks belong to accounts, not to a career. So they outlast the store when another career comes into its place:
// all of them, whoever owns them, with what has not reached the server yet.
namespace game::Database {

struct KeptLivery {
    LiveryUnlocked record;
    engine::Bytes look, state;  // empty: as it came
};
std::vector<KeptLivery> KeepLiveries();

// The career may know some of them by other numbers. It keeps those, since its results and favourites name them.
void BringLiveriesBack(const std::vector<KeptLivery>&);

}  // namespace game::Database
