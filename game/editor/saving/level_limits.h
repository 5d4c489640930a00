#pragma once

#include <algorithm>
#include <cmath>

#include "engine/core/maths.h"

// Limits for names, nesting and scales in levels of strangers, since these decide how much is made. Limits for the number of
// things are in budgets.h.
namespace game::LevelLimits {

inline constexpr std::size_t kLongestName = 4096;
inline constexpr int kDeepestParent = 100;  // a file could chain all its records, and the scene is walked by recursion
// the second limit is for scales that were typed in the inspector
inline constexpr float kLargestScale = 1000, kLargestTypedScale = 10'000;

inline engine::Vec3 Scale(engine::Vec3 scale, float most = kLargestScale) {
    const auto cut = [&](float side) { return std::isnan(side) ? 1 : std::clamp(side, -most, most); };
    return {cut(scale.x), cut(scale.y), cut(scale.z)};
}

}  // namespace game::LevelLimits
