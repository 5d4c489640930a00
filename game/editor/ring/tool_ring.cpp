#include "game/editor/ring/tool_ring.h"

#include <fmt/format.h>

#include "engine/render/material.h"
#include "engine/types/marks.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/scene/hierarchy.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Handles::Ring {

void ToolRing::OnAwake() {
    if (Graphic().material) Graphic().material = m_graphicMat = &Graphic().material->Copy();
    SetOutlineThickness(m_ringThickness);
}

void ToolRing::OnDestroy() { Destroy(m_graphicMat.Get()); }

void ToolRing::SetOutlineThickness(float thickness) {
    static const Property SHADER_PROP_RADIUS{"_InnerRadius"};
    m_thickness = Clamp01(thickness);
    if (m_graphicMat) m_graphicMat->Set(SHADER_PROP_RADIUS, 1 - Lerp(kMinThickness, kMaxThickness, m_thickness));
}

float ToolRing::ScreenSpaceRadius() const {
    const Vec3 half = Bounds::Around(GraphicRect().Corners()).half;
    return std::max(half.x, half.y) * (1 - m_thickness / 2);
}

void ToolRing::Describe(Type<ToolRing>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.Ring.ToolRing").Base<Behaviour>();
    t.Field("m_ringThickness", &ToolRing::m_ringThickness);
}

void ToolRingItem::OnAwake() {
    SetAngle(m_initialAngle);
    RadiusModifier = m_initialRadiusModifier;
    if (m_toolRing) return ui::canvas::Canvas::beforeRender.Add(this, &ToolRingItem::Reposition);
    Log::Error(fmt::format("Error initializing ToolRingItem {} (tool ring is unassigned).",
                           VYRFramework::GetHierarchyPath(GetTransform())),
               this);
    Destroy(this);
}

void ToolRingItem::Reposition() {
    if (!ActiveAndEnabled() || SuspendAutoPositioning) return;
    if (ViewCamera::Active()) SetPositionOnRing(m_currentAngle);
    else SetOffScreen();
}

void ToolRingItem::SetPositionOnRing(float angle) {
    const Vec2 direction{std::sin(angle * kRadians), std::cos(angle * kRadians)};
    SetScreenPosition(Flat(m_toolRing->GetTransform().Position()) +
                      direction * (RadiusModifier * m_toolRing->ScreenSpaceRadius()));
}

void ToolRingItem::SetPositionFromWorldPoint(Vec3 point) {
    const Camera* camera = ViewCamera::Active();
    if (camera && camera->ToScreen(point).z >= 0) SetScreenPosition(Flat(camera->ToScreen(point)));
    else SetOffScreen();
}

void ToolRingItem::SetScreenPosition(Vec2 position) {
    GetTransform().SetPosition(OnCanvas(position));
    Show(true);
}

void ToolRingItem::Show(bool shown) {
    for (auto* image : GetAll<ui::canvas::Image>(Where::Below)) image->SetEnabled(shown);
}

void ToolRingItem::OnPointerDown(ui::canvas::PointerEvent& event) {
    m_downPointer = PointerDescription::FromPointerEvent(&event);
    SetOthersActive(false);
}

// The release may never arrive: when this was hidden meanwhile, for one.
void ToolRingItem::OnLateUpdate() {
    if (!m_downPointer.IsValid()) return;
    const int id = m_downPointer.PointerId();
    if (!(m_downPointer.IsTouchPointer() ? Input::FindTouch(id) != nullptr : Input::Held(MouseButton(id)))) Release();
}

void ToolRingItem::Release() {
    m_downPointer = {};
    SetOthersActive(true);
}

void ToolRingItem::SetOthersActive(bool active) {
    for (ToolRingItem* other : GetTransform().Parent()->GetAll<ToolRingItem>(Where::Below, Inactive::Include))
        if (other != this) other->GetObject().SetActive(active);
}

void ToolRingItem::Describe(Type<ToolRingItem>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.Ring.ToolRingItem").Base<Behaviour>();
    t.Field("m_toolRing", &ToolRingItem::m_toolRing);
    t.Field("m_initialAngle", &ToolRingItem::m_initialAngle).With(FormerName{"m_angle"});
    t.Field("m_initialRadiusModifier", &ToolRingItem::m_initialRadiusModifier);
}

}  // namespace VYRGames::RuntimeEditor::Handles::Ring
