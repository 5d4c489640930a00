#pragma once

#include <random>

namespace game {

// A random generator that nobody can predict, for decisions such as who begins. In a tour without a window it always gives
// the same numbers, so that the tour doesn't fail by chance. Main thread.
std::mt19937 NewChance();

}  // namespace game
