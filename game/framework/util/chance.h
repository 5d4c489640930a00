#pragma once

#include <random>

namespace game {

// For draws that nobody may foresee, such as who begins. In a tour without a window they always come out the same, or it would
// fail now and then for no fault of the game. Main thread.
std::mt19937 NewChance();

}  // namespace game
