#include "game/editor/entity_data/pose_data.h"

#include "engine/core/log.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/saving/level_limits.h"

using namespace engine;

namespace game {

Vec3 TransformData::Position() const { return GetTransform().Position(); }
Vec3 TransformData::Scale() const { return GetTransform().LocalScale(); }
Vec3 TransformData::Rotation() const {
    return GetTransform().Rotation() == typedRotation_ ? typedAngles_ : GetTransform().EulerAngles();
}

// A level stores each pose twice: exactly, relative to its parent, and rounded here. This one must not replace the exact one
// when the level is loaded.
void TransformData::SetPosition(Vec3 position) {
    if (position != Position()) GetTransform().SetPosition(position);
}

void TransformData::SetScale(Vec3 scale) {
    GetTransform().SetLocalScale(LevelLimits::Scale(scale, LevelLimits::kLargestTypedScale));
}

void TransformData::SetRotation(Vec3 angles) {
    if (angles != GetTransform().EulerAngles()) GetTransform().SetEulerAngles(angles);
    typedAngles_ = angles;
    typedRotation_ = GetTransform().Rotation();
}

void TransformData::OnAwake() { RuntimeEditorEvents::OnAnyEntityTransformChanged.Add(this, &TransformData::OnMoved); }

void TransformData::CreateControlsUI(SceneObject& parent) {
    using InspectorControlFactory::Vector3Property;
    Vector3Property(*this, "Position", "m_positionValue", parent);
    Vector3Property(*this, "Rotation", "m_rotationValue", parent);
    Vector3Property(*this, "Scale", "m_scaleValue", parent);
}

Transform& LinkedPoseData::Target() const { return objLink ? objLink->GetTransform() : GetTransform(); }

void LinkedPoseData::SetLinkGuid(const std::string& guid) {
    objLink = guid.empty() ? nullptr : ChildObjLink::TryFindChild(&GetObject(), guid);
    if (!guid.empty() && !objLink) Log::Error("Unable to find child object link with guid " + guid, this);
}

void EntityRotationData::OnDataLoaded() {
    if (const auto loaded = std::exchange(loadedRotation_, {})) Target().SetLocalRotation(*loaded);
}

void EntityScaleData::OnDataLoaded() {
    if (const auto loaded = std::exchange(loadedScale_, {}))
        Target().SetLocalScale(LevelLimits::Scale(*loaded, LevelLimits::kLargestTypedScale));
}

void TransformData::Describe(Type<TransformData>& t) {
    t.Name("TransformData").Base<BaseInspectableData>().With(InspectableGroupingAttribute{"transform_data_properties"});
    t.Property("m_positionValue", &TransformData::Position, &TransformData::SetPosition).With(Saveable{"positionData"});
    t.Property("m_rotationValue", &TransformData::Rotation, &TransformData::SetRotation).With(Saveable{"rotationData"});
    t.Property("m_scaleValue", &TransformData::Scale, &TransformData::SetScale).With(Saveable{"scaleData"});
}

void LinkedPoseData::Describe(Type<LinkedPoseData>& t) {
    t.Name("LinkedPoseData").Base<Behaviour>();
    t.Field("m_entityGuid", &LinkedPoseData::entityGuid);
    t.Field("m_objLink", &LinkedPoseData::objLink);
    t.Property("Saveable_Entity_Guid", &LinkedPoseData::LinkGuid, &LinkedPoseData::SetLinkGuid)
        .With(Saveable{"entity_link_guid"});
}

void EntityRotationData::Describe(Type<EntityRotationData>& t) {
    t.Name("EntityRotationData").Base<LinkedPoseData>();
    t.Property(
         "Saveable_Rotation", [](const EntityRotationData& data) { return data.Target().LocalRotation(); },
         [](EntityRotationData& data, Quat rotation) { data.loadedRotation_ = rotation; })
        .With(Saveable{"local_rotation"});
}

void EntityScaleData::Describe(Type<EntityScaleData>& t) {
    t.Name("EntityScaleData").Base<LinkedPoseData>();
    t.Property(
         "Saveable_Scale", [](const EntityScaleData& data) { return data.Target().LocalScale(); },
         [](EntityScaleData& data, Vec3 scale) { data.loadedScale_ = scale; })
        .With(Saveable{"local_scale"});
}

}  // namespace game
