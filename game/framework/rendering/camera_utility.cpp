#include "game/framework/rendering/camera_utility.h"

#include <algorithm>
#include <cmath>

#include "engine/input/screen.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game::CameraUtility {

float FrustumHeightToDistance(float frustumHeight, float fieldOfView) {
    return frustumHeight * 0.5f / std::tan(fieldOfView * 0.5f * kRadians);
}

float CalculateDistanceRequiredToViewBounds(const Bounds& box, Quat cameraRotation, float aspect, float fieldOfView,
                                            float viewportRegion) {
    const bool portrait = Screen::Width() < Screen::Height();
    const Vec3 axis = cameraRotation * (portrait ? Vec3::Right() : Vec3::Up());
    const float extent = 2 * Dot(box.half, {std::abs(axis.x), std::abs(axis.y), std::abs(axis.z)});
    const float side = extent / std::max(viewportRegion, 0.001f);
    return FrustumHeightToDistance(portrait ? FrustumWidthToHeight(side, aspect) : side, fieldOfView);
}

float CalculateDistanceRequiredToViewBounds(const Bounds& box, const Camera& camera, float viewportRegion) {
    return CalculateDistanceRequiredToViewBounds(box, camera.GetTransform().Rotation(), camera.Aspect(),
                                                 camera.FieldOfView(), viewportRegion);
}

Rect GetScreenRect(std::span<const Vec3> points, const Camera& camera, bool ignoreDepth) {
    Vec2 low{kInfinity, kInfinity}, high = -low;
    for (const Vec3 point : points) {
        const Vec3 at = camera.ToScreen(point);
        if (at.z < 0 && !ignoreDepth) continue;
        low = {std::min(low.x, at.x), std::min(low.y, at.y)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y)};
    }
    return low.x <= high.x ? Rect{low.x, low.y, high.x - low.x, high.y - low.y} : Rect{};
}

}  // namespace game::CameraUtility
