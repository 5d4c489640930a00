#include "game/editor/entities/markers.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

Vec3 CustomPivot::GetWorldPivot() const { return GetTransform().PointToWorld(localPivot); }
Vec3 CustomPivot::GetWorldOffset() const {
    return Near(localPivot, {}) ? Vec3() : GetWorldPivot() - GetTransform().Position();
}

void CustomPivot::Describe(Type<CustomPivot>& t) {
    t.Name("VYRGames.RuntimeEditor.CustomPivot").Base<Behaviour>();
    t.Field("m_localPivot", &CustomPivot::localPivot);
}

Vec3 ScalingLimits::MinimumScale() const {
    if (uniform) return Vec3::One() * std::min(uniformMin, uniformMax);
    return {std::min(min.x, max.x), std::min(min.y, max.y), std::min(min.z, max.z)};
}

Vec3 ScalingLimits::MaximumScale() const {
    if (uniform) return Vec3::One() * std::max(uniformMin, uniformMax);
    return {std::max(min.x, max.x), std::max(min.y, max.y), std::max(min.z, max.z)};
}

void ScalingLimits::Describe(Type<ScalingLimits>& t) {
    t.Name("VYRGames.RuntimeEditor.ScalingLimits");
    t.Field("m_uniform", &ScalingLimits::uniform);
    t.Field("m_uniformMin", &ScalingLimits::uniformMin);
    t.Field("m_uniformMax", &ScalingLimits::uniformMax);
    t.Field("m_min", &ScalingLimits::min);
    t.Field("m_max", &ScalingLimits::max);
}

void EntityScaleLimits::Describe(Type<EntityScaleLimits>& t) {
    t.Name("VYRGames.RuntimeEditor.EntityScaleLimits").Base<Behaviour>();
    t.Field("m_limits", &EntityScaleLimits::limits);
}

void ScreenshotExclude::Describe(Type<ScreenshotExclude>& t) {
    t.Name("VYRGames.RuntimeEditor.ScreenshotExclude").Base<Behaviour>();
}

}  // namespace game
