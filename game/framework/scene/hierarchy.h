#pragma once

#include <string>
#include <string_view>

#include "engine/core/maths.h"

namespace engine {
class SceneObject;
class Transform;
}  // namespace engine

namespace game {

// "/Truck/Body/Door", from the root down, or from `relativeTo` if that lies above.
std::string GetHierarchyPath(const engine::Transform&, const engine::Transform* relativeTo = nullptr,
                             std::string_view separator = "/");
int GetHierarchyDepth(const engine::Transform&);  // 1 for a root

// Removes all components but the transform and those that are an ISystemComponent.
void RemoveAllComponents(engine::SceneObject&);

// An object's pose in the world and its own scale, for undoing a move.
struct TransformState {
    engine::Quat rotation;
    engine::Vec3 position, scale = engine::Vec3::One();

    static TransformState Create(const engine::Transform&);
    bool operator==(const TransformState&) const;  // ignores differences that nobody could see
};

}  // namespace game
