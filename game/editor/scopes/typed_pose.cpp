#include "game/editor/scopes/typed_pose.h"

#include <cmath>
#include <tuple>

#include "game/editor/scopes/world_tree.h"

using namespace engine;

namespace game {

static const Vec3* Typed(const SavedEntity& entity, const char* key) {
    const auto typed = entity.propertyMaps.find(kTypedPose);
    if (typed == entity.propertyMaps.end()) return nullptr;
    const auto value = typed->second.find(key);
    return value == typed->second.end() ? nullptr : value->second.As<Vec3>();
}

Vec3 ShownAt(const SavedEntity& entity, const Mat4& pose) {
    const Vec3* const shown = Typed(entity, "positionData");
    return shown ? *shown : pose.Point({});
}

static Vec3 SizeOf(const SavedEntity& entity) {
    return entity.data ? entity.data->localScale : entity.predefinedObjData.localScale;
}

void TypeSizeAgain(SavedEntity& entity) {
    if (Typed(entity, "scaleData")) entity.propertyMaps[kTypedPose]["scaleData"] = Value(SizeOf(entity));
}

// Angles are typed as seen from the world, sizes as seen from what the object hangs on.
Mat4 ShownPose(const SavedEntity& entity, const Mat4& above) {
    const auto& [turned, sized] =
        entity.data ? std::tie(entity.data->localRotation, entity.data->localScale)
                    : std::tie(entity.predefinedObjData.localRotation, entity.predefinedObjData.localScale);
    const Vec3 *const angles = Typed(entity, "rotationData"), *const size = Typed(entity, "scaleData");
    const Vec3 at = ShownAt(entity, above * PoseOf(entity)), scale = size ? *size : sized;
    const Mat4 pose = above * Mat4::Pose({}, Quat::Euler(turned), scale);
    if (!angles) return Mat4::Pose(at, {}) * Mat4::Pose(-pose.Point({}), {}) * pose;
    const auto length = [&](Vec3 axis, float as) { return std::copysign(Length(pose.Vector(axis)), as); };
    return Mat4::Pose(at, Quat::Euler(*angles),
                      {length(Vec3::Right(), scale.x), length(Vec3::Up(), scale.y), length(Vec3::Forward(), scale.z)});
}

}  // namespace game
