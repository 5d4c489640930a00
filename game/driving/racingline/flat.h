#pragma once

#include <cmath>
#include <span>

#include "game/framework/util/vectors.h"

// Tracks seen from above.
namespace game {

class RacingLine;
struct TrackNode;

using engine::Vec3;

inline float FlatDistance(Vec3 a, Vec3 b) { return Length(RemoveY(b - a)); }
inline float Alignment(Vec3 a, Vec3 b) { return Dot(FlattenAndNormalize(a), FlattenAndNormalize(b)); }

// Degrees; positive when `to` lies to the right.
inline float AngleSigned(Vec3 from, Vec3 to) { return AngleSigned(RemoveY(from), RemoveY(to), Vec3::Up()); }
inline float FlatAngle(Vec3 a, Vec3 b) { return std::abs(AngleSigned(a, b)); }

// The point of a way, from `first` up to `end`, that is nearest to a place. `along` tells how far each lies along the way:
// those too close behind a distant one to be nearer are passed over.
template <class Away>
std::size_t NearestOnWay(std::span<const float> along, std::size_t first, std::size_t end, const Away& away) {
    constexpr float kRounding = 0.01f;  // allows for rounding errors: in metres, and as a share of the distance
    std::size_t nearest = first;
    float shortest = engine::kInfinity;
    for (std::size_t i = first; i < end;) {
        const float distance = away(i);
        if (distance < shortest) shortest = distance, nearest = i;
        const float passed = along[i] + (distance - shortest) * (1 - kRounding) - kRounding;
        // Skips many points at once, since a way of many laps leads far from the place again and again.
        if (++i < end && along[i] < passed)
            i = std::size_t(std::lower_bound(along.begin() + i + 1, along.begin() + end, passed) - along.begin());
    }
    return nearest;
}

}  // namespace game
