#pragma once

#include "engine/core/maths.h"

// For winners. Each peer has its own, and only a few at a time.
namespace game::WinnerFireworks {

bool Spawn(engine::Vec3);   // false: there are enough already
void Volley(engine::Vec3);  // in a ring around somebody

}  // namespace game::WinnerFireworks
