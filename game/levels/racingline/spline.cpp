#include "game/levels/racingline/spline.h"

#include <algorithm>

#include "engine/physics/query.h"
#include "engine/scene/layers.h"

using namespace engine;

namespace game {

Vec3 SplineCatmullRom::CatmullRom(Vec3 p0, Vec3 p1, Vec3 p2, Vec3 p3, float t) {
    return (p1 * 2 + (p2 - p0) * t + (p0 * 2 - p1 * 5 + p2 * 4 - p3) * (t * t) + (p1 * 3 - p0 - p2 * 3 + p3) * (t * t * t)) *
           0.5f;
}

Vec3 SplineCatmullRom::GetPoint(float t, bool looped) const {
    const int first = TruncateToInt(t), count = Count();
    const auto point = [&](int i) {
        return controlPoints[looped ? ((first + i - 1) % count + count) % count : std::clamp(first + i, 0, count - 1)];
    };
    return CatmullRom(point(0), point(1), point(2), point(3), t - float(first));
}

float SplineCatmullRom::Length() const {
    float length = 0;
    for (int i = 0; i + 2 < Count(); i++) length += Distance(controlPoints[i], controlPoints[i + 1]);
    return length;
}

}  // namespace game

Vec3 game::RacingLineEditorHelper::GetOnGroundPos(Vec3 point) {
    constexpr float kReach = 5;
    const auto hit =
        Physics::Raycast({point + Vec3::Up() * kReach, Vec3::Up() * -1.f}, 2 * kReach, {Layers::Mask({"Ground"})});
    return hit ? hit->point : point;
}
