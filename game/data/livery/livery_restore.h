#pragma once

#include "engine/core/task.h"

// The painted trucks belong to the account that is signed in. These bring the store in line with what the server has. What has
// changed here since the server last heard of a truck wins over what it has.
namespace game::Database {

// After a login, and whenever the main menu opens: another account's trucks make room for this one's. Tells the player what has
// changed when it is another account, and answers whether it is.
engine::Task<bool> ReconcileLiveryTrucksOnStartupAsync();

// Brings what the server knows better, and tells it what it lacks. Once in a session; gives how many trucks came.
engine::Task<int> RestoreLiveryTrucksAsync();

void CompareLiveriesAgain();  // the next time that the main menu opens, as after another career came into the store

}  // namespace game::Database
