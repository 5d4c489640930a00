#include "game/framework/scene/hierarchy.h"

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/framework/scene/system_component.h"

using namespace engine;

namespace game {

std::string GetHierarchyPath(const Transform& transform, const Transform* relativeTo, std::string_view separator) {
    const Transform* const parent = &transform == relativeTo ? nullptr : transform.Parent();
    std::string path = parent ? GetHierarchyPath(*parent, relativeTo, separator) : "";
    return path.append(separator).append(transform.Name());
}

int GetHierarchyDepth(const Transform& transform) {
    return transform.Parent() ? GetHierarchyDepth(*transform.Parent()) + 1 : 1;
}

void RemoveAllComponents(SceneObject& object) {
    for (Component* component : object.GetAll<Component>())
        if (component != &object.GetTransform() && !dynamic_cast<ISystemComponent*>(component)) Destroy(component);
}

TransformState TransformState::Create(const Transform& transform) {
    return {transform.Rotation(), transform.Position(), transform.LocalScale()};
}
bool TransformState::operator==(const TransformState& other) const {
    return Near(rotation, other.rotation) && Near(position, other.position) && Near(scale, other.scale);
}

}  // namespace game
