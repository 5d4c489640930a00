#include "game/driving/damage/crumple.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace game {

// Whole numbers with wrap-around, so that every machine folds a truck in the same way.
float BuckleHash(int32_t x, int32_t y, int32_t z) {
    uint32_t h = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + uint32_t(z) * 1274126177u;
    h ^= uint32_t(int32_t(h) >> 13);
    h *= 1274126177u;
    return float((h & 0xFFFF) ^ (h >> 16)) * 3.0518044e-5f - 1;
}

float Buckle(Vec3 p) {
    const Vec3 low{std::floor(p.x), std::floor(p.y), std::floor(p.z)};
    const int x = TruncateToInt(low.x), y = TruncateToInt(low.y), z = TruncateToInt(low.z);
    const auto smooth = [](float f) { return Clamp01(f * f * (3 - 2 * f)); };
    const float right = smooth(p.x - low.x), up = smooth(p.y - low.y), ahead = smooth(p.z - low.z);
    const auto alongX = [&](int dy, int dz) {
        const float from = BuckleHash(x, y + dy, z + dz), to = BuckleHash(x + 1, y + dy, z + dz);
        return from + (to - from) * right;
    };
    const auto alongY = [&](int dz) {
        const float from = alongX(0, dz), to = alongX(1, dz);
        return from + (to - from) * up;
    };
    const float from = alongY(0), to = alongY(1);
    return from + (to - from) * ahead;
}

float CrushedHeight(Vec3 rest, float floor) {
    return std::isfinite(floor) ? Lerp(floor, rest.y, 0.3f + 0.2f * Buckle(rest * 3.1f)) : floor;
}

CrumpledDent::CrumpledDent(Vec3 centre, Vec3 direction, float radius)
    : centre_(centre), direction_(direction), radius_(std::max(radius, 0.001f)) {
    tangent_ = Cross(direction, Vec3::Up());
    if (Dot(tangent_, tangent_) < 1e-6f) tangent_ = Cross(direction, Vec3::Right());
    tangent_ = Normalise(tangent_);
    if (Crumple::twist > 0) {
        const float tilt = Buckle(centre * 0.9f) * 45 * Crumple::twistJitter;
        twistAxis_ = Normalise(Quat::AngleAxis(tilt, tangent_) * direction);
    }
}

Vec3 CrumpledDent::Offset(Vec3 rest, float depth, float fold) const {
    const bool buckles = Crumple::buckles && Crumple::depth > 0, twists = Crumple::twist > 0;
    if (!buckles && !twists) return direction_ * depth;

    Vec3 offset = direction_ * depth;
    if (buckles) {
        offset = direction_ * (depth * (1 + fold * Crumple::depth));
        if (Crumple::lateral > 0) offset += tangent_ * (fold * depth * Crumple::lateral);
    }
    if (twists) offset += Cross(twistAxis_, rest - centre_) * (fold * depth * Crumple::twist / radius_);
    return offset;
}

}  // namespace game
