#include "game/driving/cameras/steep_view.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/physics/query.h"

using namespace engine;

namespace game {

static Vec3 Steep(Vec3 aside, float pitch) { return aside * std::cos(pitch) + Vec3::Up() * std::sin(pitch); }

// The pitch from which a camera sees past an obstacle behind the truck, once that has come nearer by `closing` metres. 0:
// there is no obstacle, or it is too high. This is tested from the pitch at which a camera usually stands, wherever it is
// now: from further up the way is free, but wouldn't be any longer once the camera had come down.
static float PitchToLookOver(Vec3 from, Vec3 back, float length, float closing, float room, const Filter& solid) {
    constexpr float kUsual = 6.5f, kSteepest = 75, kSpare = 2;  // degrees
    constexpr float kTooHigh = 4.5f;  // metres above from, of what stands there: two containers are lower
    constexpr float kBefore = 3;      // metres before it must, it begins to rise
    constexpr float kTail = 1.6f;     // metres to what the tail of a truck touches
    const float whole = length + kBefore;
    const auto blocked = [&](Vec3 start, float pitch) {
        return Physics::Sweep(Volume::Ball(start, room), Steep(back, pitch * kRadians), whole, solid);
    };
    const auto first = blocked(from, kUsual);
    if (!first || Physics::Raycast({from + Vec3::Up() * kTooHigh, back}, whole, solid)) return 0;
    const Vec3 soon = from + back * std::clamp(first->distance - kTail, 0.f, closing);
    float low = kUsual, high = kSteepest;
    for (int halves = 0; halves < 8; halves++) {
        const float pitch = (low + high) / 2;
        (blocked(soon, pitch) ? low : high) = pitch;
    }
    if (high == kSteepest && Physics::Raycast({from, Vec3::Up()}, whole, solid)) return 0;  // the truck is under a roof
    return kUsual + (std::min(high + kSpare, kSteepest) - kUsual) * Clamp01((whole - first->distance) / kBefore);
}

// The camera rises before the truck touches the obstacle behind it, and stays up for a while, since a truck that pushes
// against something rocks.
Vec3 SteepView::Way(Vec3 from, Vec3 desired, float room, const Filter& solid, float seconds) {
    constexpr float kUp = 0.12f, kDown = 0.6f, kStays = 0.8f;  // seconds
    constexpr float kSoon = 0.4f, kClosest = 4;                // seconds, metres: where the truck will be
    constexpr float kFarthest = 10;                            // metres: from further up, the truck would be small
    constexpr float kLonger = 1.25f;  // times the level distance, for a camera that looks over a barrier from afar
    const Vec3 way = desired - from;
    const Vec3 aside = way * Vec3{1, 0, 1}, before = std::exchange(from_, from);
    const float length = Length(aside);
    if (length < 1) return way;
    const Vec3 back = aside * (1 / length);
    const float closing = std::clamp(Dot(from - before, back) / seconds * kSoon, 0.f, kClosest);
    const float needed = PitchToLookOver(from, back, length, closing, room, solid);
    if (needed > 0) pitch_ = std::max(pitch_, std::min(std::atan2(way.y, length) / kRadians, needed));
    sinceNeeded_ = needed >= pitch_ ? 0 : sinceNeeded_ + seconds;
    const float goal = needed < pitch_ && sinceNeeded_ < kStays ? pitch_ : needed;
    pitch_ = SmoothDamp(pitch_, goal, velocity_, goal > pitch_ ? kUp : kDown, seconds);

    const float pitch = std::max(std::atan2(way.y, length), pitch_ * kRadians);
    // The length doesn't depend on that of the way itself, which has grown with the camera's height in the last frame.
    return Steep(back, pitch) * std::min(length / std::cos(pitch), std::max(kLonger * length, kFarthest));
}

}  // namespace game
