#include "game/levels/objects/lights/lamps.h"

#include "engine/render/light.h"
#include "game/editor/gizmos/draw.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/tools/gizmos.h"

namespace game {

Vec3 LampData::GetWorldPivot() const { return GetTransform().Position() + GetWorldOffset(); }

void LampData::ApplyPropertyChanges() {
    light->kind = LightKind::Point;
    light->tint = color;
    light->range = range;
    light->intensity = intensity;
}

void LightData::ApplyPropertyChanges() {
    LampData::ApplyPropertyChanges();
    light->kind = LightKind::Spot;
    light->angle = spotAngle;
}

void LampData::AddRows(SceneObject& parent, float maxRange) {
    ColorProperty(*this, "Color", "m_Color", parent);
    RangeProperty(*this, "Range", "m_Range", 0, maxRange, parent);
    RangeProperty(*this, "Intensity", "m_Intensity", 0, 100, parent);
}

void LightData::CreateControlsUI(SceneObject& parent) {
    AddRows(parent, 180);
    RangeProperty(*this, "Spot Angle", "m_SpotAngle", 0, 100, parent);
}

void LampData::OnDrawGizmo() {
    if (!isSelected_) return;
    Draw::color = kGizmoYellow;
    DrawReach();
    Draw::color = Colour::White();
}

void LightData::DrawReach() const {
    Draw::Cone3D(light->GetTransform().Position(), light->GetTransform().Rotation(), range, spotAngle);
}

void PointLightData::DrawReach() const { Draw::Sphere(GetTransform().Position(), range, 1, 2); }

void LampData::Describe(Type<LampData>& t) {
    t.Name("LampData").Base<BaseInspectableData>();
    t.Field("m_Color", &LampData::color).With(Saveable{"m_Color"});
    t.Field("m_Range", &LampData::range).With(Saveable{"m_Range"});
    t.Field("m_Intensity", &LampData::intensity).With(Saveable{"m_Intensity"});
    t.Field("m_Light", &LampData::light);
}

void LightData::Describe(Type<LightData>& t) {
    t.Name("LightData").Base<LampData>();
    t.Field("m_SpotAngle", &LightData::spotAngle).With(Saveable{"m_SpotAngle"});
}

void PointLightData::Describe(Type<PointLightData>& t) { t.Name("PointLightData").Base<LampData>(); }

}  // namespace game
