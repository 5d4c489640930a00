#include "game/editor/gizmos/rotation_angle_gizmo.h"

#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

const Property SHADER_PROP_SHOW_ANGLES{"_ShowAngles"};
const Property SHADER_PROP_ANGLE_START{"_AngleStart"}, SHADER_PROP_ANGLE_END{"_AngleEnd"};

}  // namespace

Material* RendererMaterialSource::Material() { return (own_ = &Get<Renderer>()->OwnMaterial()).Get(); }
void RendererMaterialSource::OnDestroy() { Destroy(own_.Get()); }

void RendererMaterialSource::Describe(Type<RendererMaterialSource>& t) {
    t.Name("VYRGames.RuntimeEditor.RuntimeGizmos.RendererMaterialSource").Base<MaterialSource>();
}

void RotationAngleGizmo::SetShowAngles(bool show) { GetMaterial().Set(SHADER_PROP_SHOW_ANGLES, float(show)); }
void RotationAngleGizmo::SetAngle0(float angle) { GetMaterial().Set(SHADER_PROP_ANGLE_START, angle * kRadians); }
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
