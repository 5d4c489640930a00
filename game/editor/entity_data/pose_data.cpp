#include "game/editor/entity_data/pose_data.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/inspector/control_factory.h"

using namespace engine;

namespace game {

Vec3 TransformData::Position() const { return GetTransform().Position(); }
Vec3 TransformData::Scale() const { return GetTransform().LocalScale(); }
Vec3 TransformData::Rotation() const {
    return GetTransform().Rotation() == typedRotation_ ? typedAngles_ : GetTransform().EulerAngles();
}

// A level has each pose twice: exactly, below its parent, and here. This one must not round the other when it is loaded.
void TransformData::SetPosition(Vec3 position) {
    if (position != Position()) GetTransform().SetPosition(position);
}

void TransformData::SetScale(Vec3 scale) { GetTransform().SetLocalScale(scale); }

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

void TransformData::Describe(Type<TransformData>& t) {
    t.Name("TransformData").Base<BaseInspectableData>().With(InspectableGroupingAttribute{"transform_data_properties"});
    t.Property("m_positionValue", &TransformData::Position, &TransformData::SetPosition).With(Saveable{"positionData"});
    t.Property("m_rotationValue", &TransformData::Rotation, &TransformData::SetRotation).With(Saveable{"rotationData"});
    t.Property("m_scaleValue", &TransformData::Scale, &TransformData::SetScale).With(Saveable{"scaleData"});
}

}  // namespace game
