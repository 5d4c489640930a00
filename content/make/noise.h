#pragma once

#include "engine/core/maths.h"

// Chance that stays the same for ever: equal places and seeds give equal numbers on every machine.
namespace game::make {

using engine::Clamp01;
using engine::Vec2;
using engine::Vec3;

float Dice(int x, int y = 0, int z = 0);  // 0 up to, but not, 1

// Smooth bumps a unit apart, 0 to 1. With several layers each is half as high and half as wide as the one before.
float Bumps(Vec3 at, int layers = 1);
inline float Bumps(Vec2 at, float seed, int layers = 1) { return Bumps(Vec3{at.x, at.y, seed}, layers); }

// Like Bumps, but for a surface that repeats after 1, with `waves` bumps on the way.
float TiledBumps(Vec2 at, int waves, int seed, int layers = 1);

// 0 below `from`, 1 above `to`, round in between. `from` may be the greater one.
inline float Step(float from, float to, float x) {
    const float t = engine::Clamp01((x - from) / (to - from));
    return t * t * (3 - 2 * t);
}

}  // namespace game::make
