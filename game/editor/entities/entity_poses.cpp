#include "game/editor/entities/entity_poses.h"

#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/level_limits.h"

using namespace engine;

namespace game {

CommonEntityData CommonEntityData::FromObject(const SceneObject& obj) {
    const Transform& transform = obj.GetTransform();
    const auto* entity = obj.Get<RuntimeEntityBase>();
    return {obj.Name(), transform.LocalPosition(), entity ? entity->SavedAngles() : transform.LocalEulerAngles(),
            transform.LocalScale()};
}

void CommonEntityData::ApplyToObject(SceneObject& obj) const {
    if (objectName) obj.SetName(*objectName);
    obj.GetTransform().SetLocalPose(localPosition, Quat::Euler(localRotation));
    obj.GetTransform().SetLocalScale(LevelLimits::Scale(localScale));
    if (auto* entity = obj.Get<RuntimeEntityBase>()) entity->RememberAngles(localRotation);
    SceneObjectUtils::ResetObjectPosition(obj);
}

void CommonEntityData::Describe(Type<CommonEntityData>& t) {
    t.Name("VYRGames.RuntimeEditor.CommonEntityData").Storable();
    t.Field("objectName", &CommonEntityData::objectName);
    t.Field("localPosition", &CommonEntityData::localPosition);
    t.Field("localRotation", &CommonEntityData::localRotation);
    t.Field("localScale", &CommonEntityData::localScale);
}

TransformSnapshot TransformSnapshot::Capture(const SceneObject& obj) {
    const Transform& transform = obj.GetTransform();
    return {CalculateBounds(obj), transform.Position(), transform.Rotation(), transform.Forward()};
}

Bounds TransformSnapshot::CalculateBounds(const SceneObject& obj) {
    if (const auto* renderer = obj.Get<Renderer>(); renderer && renderer->Enabled()) return renderer->WorldBounds();
    if (const auto* collider = obj.Get<Collider>(); collider && collider->Enabled()) return collider->WorldBounds();
    return {obj.GetTransform().Position(), Vec3::One() / 2};
}

}  // namespace game
