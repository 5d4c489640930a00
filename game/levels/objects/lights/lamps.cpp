#include "game/levels/objects/lights/lamps.h"

#include "engine/render/light.h"
#include "game/editor/gizmos/draw.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/tools/gizmos.h"

namespace game {

namespace Draw = RuntimeGizmos::Draw;

Vec3 LampData::GetWorldPivot() const { return GetTransform().Position() + GetWorldOffset(); }

void LampData::ApplyPropertyChanges() {
    m_Light->kind = LightKind::Point;
    m_Light->tint = m_Color;
    m_Light->range = m_Range;
    m_Light->intensity = m_Intensity;
}

void LightData::ApplyPropertyChanges() {
    LampData::ApplyPropertyChanges();
    m_Light->kind = LightKind::Spot;
    m_Light->angle = m_SpotAngle;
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
    if (!isSelected) return;
    Draw::color = kGizmoYellow;
    DrawReach();
    Draw::color = Colour::White();
}

void LightData::DrawReach() const {
    Draw::Cone3D(m_Light->GetTransform().Position(), m_Light->GetTransform().Rotation(), m_Range, m_SpotAngle);
}

void PointLightData::DrawReach() const { Draw::Sphere(GetTransform().Position(), m_Range, 1, 2); }

void LampData::Describe(Type<LampData>& t) {
    t.Name("LampData").Base<BaseInspectableData>();
    t.Field("m_Color", &LampData::m_Color).With(Saveable{"m_Color"});
    t.Field("m_Range", &LampData::m_Range).With(Saveable{"m_Range"});
    t.Field("m_Intensity", &LampData::m_Intensity).With(Saveable{"m_Intensity"});
    t.Field("m_Light", &LampData::m_Light);
}

void LightData::Describe(Type<LightData>& t) {
    t.Name("LightData").Base<LampData>();
    t.Field("m_SpotAngle", &LightData::m_SpotAngle).With(Saveable{"m_SpotAngle"});
}

void PointLightData::Describe(Type<PointLightData>& t) { t.Name("PointLightData").Base<LampData>(); }

}  // namespace game
