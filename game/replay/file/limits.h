#pragma once

#include <cstddef>

// What a replay may hold. Files come from anybody, and showing one must never take minutes. A recorder that runs for a quarter
// of an hour beside eight trucks stays far below.
namespace game::ReplayFile {

inline constexpr std::size_t kMostBytes = 64 << 20;  // unpacked, all rounds together
inline constexpr std::size_t kMostRounds = 32, kMostMetaBytes = 1 << 20;
inline constexpr float kLongest = 3600;  // seconds
inline constexpr std::size_t kMostTicks = 100'000, kMostTrucks = 256, kMostThings = 200'000, kMostEvents = 500'000;
inline constexpr int kMostFailures = 10'000;      // of all trucks, with wheels and tarps that come off
inline constexpr int kMostHitsToRepeat = 20'000;  // since the last keyframe of their meshes: a seek does them all again

}  // namespace game::ReplayFile
