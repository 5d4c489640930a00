#pragma once

#include "engine/core/task.h"

// The painted trucks belong to the account that is signed in. These bring the store in line with what the server has. What has
// changed here since the server last heard of a truck wins over what it has.
namespace game::Database {

// Call it after a login, and whenever the main menu opens. If the trucks of another account are shown, those of this account
// replace them; then it tells the player what has changed, and returns true.
engine::Task<bool> ReconcileLiveryTrucksOnStartupAsync();

// Takes over the trucks that are newer on the server, and uploads those that it lacks. Works only once in a session. Returns
// how many trucks were added.
engine::Task<int> RestoreLiveryTrucksAsync();

// Makes the trucks be compared again when the main menu opens next. Call it when another career has come into the store.
void CompareLiveriesAgain();

}  // namespace game::Database
