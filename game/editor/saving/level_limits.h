#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "engine/core/maths.h"
#include "engine/types/codec.h"

// What a level may hold. Files come from anybody. Beyond a number of things the level is refused; sizes are cut, since they
// decide how much is made. All of it is far beyond what anybody has built.
namespace game::LevelLimits {

inline constexpr engine::Limits kFile{.memory = 128 << 20, .depth = 64};
inline constexpr std::size_t kMostObjects = 50'000, kLongestName = 4096;
inline constexpr std::size_t kMostParts = 145'000;  // 5,000 props of all kinds have 141,000, and take 0.4 GB
inline constexpr int kDeepestParent = 100;  // a file could chain all its records, and the scene is walked by recursion
inline constexpr float kLargestScale = 1000, kLargestTypedScale = 10'000;  // the second was typed in the inspector
inline constexpr int kMostBeams = 20'000;                                  // of all roofs, with their lamps

inline engine::Vec3 Scale(engine::Vec3 scale, float most = kLargestScale) {
    const auto cut = [&](float side) { return std::isnan(side) ? 1 : std::clamp(side, -most, most); };
    return {cut(scale.x), cut(scale.y), cut(scale.z)};
}

}  // namespace game::LevelLimits
