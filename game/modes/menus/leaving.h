#pragma once

#include "engine/core/task.h"

namespace game {

// Ends the game. Players who leave may reinstall it or sell the machine next, so they are told before what isn't written yet, and
// which of their work isn't in their account.
engine::Task<> LeaveGame();

}  // namespace game
