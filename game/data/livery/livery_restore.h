#pragma once

#include "engine/core/task.h"

// The painted trucks belong to the account that is signed in. These bring the store in line with what the server has. Each does
// nothing while another one runs, or without a user.
namespace game::Database {

// After a login, and whenever the main menu opens: another account's trucks go, this one's come. Tells the player what has
// changed, and answers whether anything has.
engine::Task<bool> ReconcileLiveryTrucksOnStartupAsync();

// Brings what the server knows better, and tells it what it lacks. Once in a session; gives how many trucks came.
engine::Task<int> RestoreLiveryTrucksAsync();

void WipeLiveriesOnLogout();

}  // namespace game::Database
