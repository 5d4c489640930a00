#include "game/editor/gizmos/rotation_angle_gizmo.h"

#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

const Property SHADER_PROP_COLOR{"_Color"}, SHADER_PROP_SHOW_ANGLES{"_ShowAngles"};
const Property SHADER_PROP_ANGLE_START{"_AngleStart"}, SHADER_PROP_ANGLE_END{"_AngleEnd"};

}  // namespace

Material* RendererMaterialSource::Material() { return (own_ = &Get<Renderer>()->OwnMaterial()).Get(); }
void RendererMaterialSource::OnDestroy() { Destroy(own_.Get()); }

void RendererMaterialSource::Describe(Type<RendererMaterialSource>& t) {
    t.Name("VYRGames.RuntimeEditor.RuntimeGizmos.RendererMaterialSource").Base<MaterialSource>();
}

Colour RotationAngleGizmo::GizmoColor() { return GetMaterial().Get<Colour>(SHADER_PROP_COLOR); }
void RotationAngleGizmo::SetGizmoColor(Colour colour) { GetMaterial().Set(SHADER_PROP_COLOR, colour); }
bool RotationAngleGizmo::ShowAngles() { return GetMaterial().Get<float>(SHADER_PROP_SHOW_ANGLES) > 0; }
void RotationAngleGizmo::SetShowAngles(bool show) { GetMaterial().Set(SHADER_PROP_SHOW_ANGLES, float(show)); }
float RotationAngleGizmo::Angle0() { return GetMaterial().Get<float>(SHADER_PROP_ANGLE_START) / kRadians; }
void RotationAngleGizmo::SetAngle0(float angle) { GetMaterial().Set(SHADER_PROP_ANGLE_START, angle * kRadians); }
float RotationAngleGizmo::Angle1() { return GetMaterial().Get<float>(SHADER_PROP_ANGLE_END) / kRadians; }
void RotationAngleGizmo::SetAngle1(float angle) { GetMaterial().Set(SHADER_PROP_ANGLE_END, angle * kRadians); }

Material& RotationAngleGizmo::GetMaterial() {
    if (!mat_) mat_ = materialSource->Material();
    return *mat_;
}

void RotationAngleGizmo::Describe(Type<RotationAngleGizmo>& t) {
    t.Name("VYRGames.RuntimeEditor.RuntimeGizmos.RotationAngleGizmo").Base<Behaviour>();
    t.Field("m_materialSource", &RotationAngleGizmo::materialSource);
}

}  // namespace game
