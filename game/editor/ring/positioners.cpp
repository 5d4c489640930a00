#include "game/editor/ring/positioners.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "game/editor/transformation/transformation_utils.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/rendering/camera_utility.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace game {
namespace {

Rect SquareAbout(Vec2 centre, float side) { return {centre.x - side / 2, centre.y - side / 2, side, side}; }
Rect ScreenArea(float margin) { return {margin, margin, ScreenSize().x - 2 * margin, ScreenSize().y - 2 * margin}; }

}  // namespace

void ToolRingPositionerBase::OnLateUpdate() {
    if (!Selection::AnyObjectsSelected()) return;
    if (target->Locked()) return PositionToolRing(lastScreenRect_);

    const std::optional<Rect> around = DoLayout();
    if (around) PositionToolRing(*around);
    const bool onScreen = around && around->Overlaps(ScreenArea(0));
    if (onScreen == IsOnScreen()) return;
    lastOffScreenState_ = !onScreen;
    target->SetVisible(onScreen);
    onIsToolRingOnScreenChanged.Raise(onScreen);
}

void ToolRingPositionerBase::PositionToolRing(const Rect& around) {
    lastScreenRect_ = around;
    const float pixels = std::max(around.width, around.height) / (1 - target->OutlineThickness());
    const auto* canvas = target->Get<ui::canvas::Canvas>(Where::Above);
    target->GraphicRect().SetSizeDelta(Vec2::One() * (pixels / (canvas ? canvas->Factor() : 1)));
    target->GetTransform().SetPosition(OnCanvas(around.Centre()));
}

std::optional<Rect> FixedSizePositioner::DoLayout() const {
    const Camera* camera = ViewCamera::Active();
    const SceneObject* object = Selection::FirstSelectedAncestor();
    if (!camera || !(overridePosition_ || object)) return {};
    const Vec3 point =
        camera->ToScreen(overridePosition_ ? *overridePosition_ : TransformationUtils::GetPivotPoint(*object));
    if (point.z <= 0) return {};
    return SquareAbout(Flat(point), Clamp01(screenScaleDiameter) * SmallerScreenSide());
}

void ToolRingPositionerBase::Describe(Type<ToolRingPositionerBase>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.Ring.ToolRingPositionerBase").Base<Behaviour>();
    t.Field("m_target", &ToolRingPositionerBase::target);
    t.Field("m_onIsToolRingOnScreenChanged", &ToolRingPositionerBase::onIsToolRingOnScreenChanged);
}

void FixedSizePositioner::Describe(Type<FixedSizePositioner>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.Ring.FixedSizePositioner").Base<ToolRingPositionerBase>();
    t.Field("m_screenScaleDiameter", &FixedSizePositioner::screenScaleDiameter);
    t.Method("SetPositionOverride", &FixedSizePositioner::SetPositionOverride);
    t.Method("ReleaseOverride", &FixedSizePositioner::ReleaseOverride);
}

}  // namespace game
