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

namespace game {

void ToolRing::OnAwake() {
    if (Graphic().material) Graphic().material = graphicMat_ = &Graphic().material->Copy();
    SetOutlineThickness(ringThickness);
}

void ToolRing::OnDestroy() { Destroy(graphicMat_.Get()); }

void ToolRing::SetOutlineThickness(float thickness) {
    static const Property SHADER_PROP_RADIUS{"_InnerRadius"};
    thickness_ = Clamp01(thickness);
    if (graphicMat_) graphicMat_->Set(SHADER_PROP_RADIUS, 1 - Lerp(kMinThickness, kMaxThickness, thickness_));
}

float ToolRing::ScreenSpaceRadius() const {
    const Vec3 half = Bounds::Around(GraphicRect().Corners()).half;
    return std::max(half.x, half.y) * (1 - thickness_ / 2);
}

void ToolRing::Describe(Type<ToolRing>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.Ring.ToolRing").Base<Behaviour>();
    t.Field("m_ringThickness", &ToolRing::ringThickness);
}

void ToolRingItem::OnAwake() {
    SetAngle(initialAngle);
    radiusModifier = initialRadiusModifier;
    if (toolRing) return ui::canvas::Canvas::beforeRender.Add(this, &ToolRingItem::Reposition);
    Log::Error(
        fmt::format("Error initializing ToolRingItem {} (tool ring is unassigned).", GetHierarchyPath(GetTransform())),
        this);
    Destroy(this);
}

void ToolRingItem::Reposition() {
    if (!ActiveAndEnabled() || suspendAutoPositioning) return;
    if (ViewCamera::Active()) SetPositionOnRing(currentAngle_);
    else SetOffScreen();
}

void ToolRingItem::SetPositionOnRing(float angle) {
    const Vec2 direction{std::sin(angle * kRadians), std::cos(angle * kRadians)};
    SetScreenPosition(Flat(toolRing->GetTransform().Position()) +
                      direction * (radiusModifier * toolRing->ScreenSpaceRadius()));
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
    downPointer_ = PointerDescription::FromPointerEvent(&event);
    SetOthersActive(false);
}

// Checks whether the pointer is still down: if this was hidden meanwhile, for example, the release never arrives.
void ToolRingItem::OnLateUpdate() {
    if (!downPointer_.IsValid()) return;
    const int id = downPointer_.PointerId();
    if (!(downPointer_.IsTouchPointer() ? Input::FindTouch(id) != nullptr : Input::Held(MouseButton(id)))) Release();
}

void ToolRingItem::Release() {
    downPointer_ = {};
    SetOthersActive(true);
}

void ToolRingItem::SetOthersActive(bool active) {
    for (ToolRingItem* other : GetTransform().Parent()->GetAll<ToolRingItem>(Where::Below, Inactive::Include))
        if (other != this) other->GetObject().SetActive(active);
}

void ToolRingItem::Describe(Type<ToolRingItem>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.Ring.ToolRingItem").Base<Behaviour>();
    t.Field("m_toolRing", &ToolRingItem::toolRing);
    t.Field("m_initialAngle", &ToolRingItem::initialAngle).With(FormerName{"m_angle"});
    t.Field("m_initialRadiusModifier", &ToolRingItem::initialRadiusModifier);
}

}  // namespace game
