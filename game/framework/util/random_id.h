#pragma once

#include <string>

namespace game {

// Hex digits that nobody has drawn before. Never from the game's own generators, which may be seeded. Any thread.
std::string RandomId(int digits = 32);

}  // namespace game
