#pragma once

#include "engine/core/maths.h"

// Fireworks for winners. Each peer makes its own, and only a few at a time.
namespace game::WinnerFireworks {

bool Spawn(engine::Vec3);   // false: there are enough already
void Volley(engine::Vec3);  // several fireworks in a ring around this point

}  // namespace game::WinnerFireworks
