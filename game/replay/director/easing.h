#pragma once

#include "engine/core/maths.h"

// The curves by which all that a replay shows comes and goes. Each runs from 0 to 1.
namespace game::directing {

constexpr float SmoothStep(float t) {
    t = engine::Clamp01(t);
    return t * t * (3 - 2 * t);
}

constexpr float Cube(float t) { return t * t * t; }
constexpr float OutCubic(float t) { return 1 - Cube(1 - t); }
constexpr float InOutCubic(float t) { return t < 0.5f ? 4 * Cube(t) : 1 - Cube(2 - 2 * t) / 2; }
constexpr float OutBack(float t) { return 1 + 2.70158f * Cube(t - 1) + 1.70158f * (t - 1) * (t - 1); }

// Rises before a moment, stays at 1 for `hold` seconds from it, and falls again.
constexpr float Swell(float since, float attack, float hold, float release) {
    return since < 0 ? SmoothStep(since / attack + 1) : 1 - SmoothStep((since - hold) / release);
}

}  // namespace game::directing
