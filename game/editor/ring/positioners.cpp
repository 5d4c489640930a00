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

// How far a rectangle reaches along one axis.
struct Extent {
    float centre, size;

    float Low() const { return centre - size / 2; }
    float High() const { return centre + size / 2; }

    bool ShrinkTo(const Extent& area) {  // takes over a smaller area that covers this one's centre
        if (size <= area.size || area.centre <= Low() || area.centre >= High()) return false;
        *this = area;
        return true;
    }
    void PullInto(const Extent& area, float least) {
        if (size <= least / 2) return;
        if (centre > area.High()) *this = {area.High() - least / 2, least};
        else if (centre < area.Low()) *this = {area.Low() + least / 2, least};
    }
    float Overlap(const Extent& area) const { return std::min(High(), area.High()) - std::max(Low(), area.Low()); }
    float CentreWithin(const Extent& area, float side) const {
        return std::min(std::max(centre, area.Low() + side / 2), area.High() - side / 2);
    }
};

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

std::optional<Rect> DefaultPositioner::DoLayout() const {
    const Camera* camera = ViewCamera::Active();
    const SceneObject* object = Selection::FirstSelectedAncestor();
    if (!camera || !object) return {};
    const UnalignedBounds box(object);
    if (camera->ToScreen(box.GetCenter()).z <= 0) return {};

    const Rect seen = CameraUtility::GetScreenRect(box.GetCorners(), *camera);
    const float padded = std::max(seen.width, seen.height) + viewportPadding * SmallerScreenSide();
    const Rect square = SquareAbout(seen.Centre(), std::max(padded, GetMinimumScreenDiameter()));
    if (!fitOnScreen) return square;
    return FitToScreen(square, ScreenArea(viewportFittingMargin * SmallerScreenSide()), GetMinimumScreenDiameter());
}

float DefaultPositioner::GetMinimumScreenDiameter() const {
    constexpr float kCentimetresAnInch = 2.54f;
    if (minSizeMode == MinSizeMode::PhysicalSize)
        return std::max(minPhysicalSizeDiameter, 0.f) / kCentimetresAnInch * Screen::Dpi();
    return minSizeMode == MinSizeMode::RelativeToScreen ? Clamp01(minScreenScaleDiameter) * SmallerScreenSide() : 0;
}

std::optional<Rect> DefaultPositioner::FitToScreen(const Rect& rectangle, const Rect& area, float leastDiameter) {
    if (!rectangle.Overlaps(area)) return {};
    const Extent across{area.Centre().x, area.width}, up{area.Centre().y, area.height};
    Extent x{rectangle.Centre().x, rectangle.width}, y{rectangle.Centre().y, rectangle.height};

    const bool narrowed = x.ShrinkTo(across), flattened = y.ShrinkTo(up);
    x.PullInto(across, leastDiameter);
    y.PullInto(up, leastDiameter);
    x.size = y.size = std::min(x.size, y.size);
    if (!narrowed && !flattened && !area.Contains({x.centre, y.centre})) return {};

    const float side = std::min(x.Overlap(across), y.Overlap(up));
    if (side < 0) return {};
    return SquareAbout({x.CentreWithin(across, side), y.CentreWithin(up, side)}, side);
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

void Describe(Type<DefaultPositioner::MinSizeMode>& t) {
    using enum DefaultPositioner::MinSizeMode;
    t.Name("VYRGames.RuntimeEditor.Handles.Ring.DefaultPositioner+MinSizeMode");
    t.Value("None", None).Value("RelativeToScreen", RelativeToScreen).Value("PhysicalSize", PhysicalSize);
}

void DefaultPositioner::Describe(Type<DefaultPositioner>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.Ring.DefaultPositioner").Base<ToolRingPositionerBase>();
    t.Field("m_viewportPadding", &DefaultPositioner::viewportPadding);
    t.Field("m_minSizeMode", &DefaultPositioner::minSizeMode);
    t.Field("m_minScreenScaleDiameter", &DefaultPositioner::minScreenScaleDiameter);
    t.Field("m_minPhysicalSizeDiameter", &DefaultPositioner::minPhysicalSizeDiameter);
    t.Field("m_fitOnScreen", &DefaultPositioner::fitOnScreen);
    t.Field("m_viewportFittingMargin", &DefaultPositioner::viewportFittingMargin);
}

void FixedSizePositioner::Describe(Type<FixedSizePositioner>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.Ring.FixedSizePositioner").Base<ToolRingPositionerBase>();
    t.Field("m_screenScaleDiameter", &FixedSizePositioner::screenScaleDiameter);
    t.Method("SetPositionOverride", &FixedSizePositioner::SetPositionOverride);
    t.Method("ReleaseOverride", &FixedSizePositioner::ReleaseOverride);
}

}  // namespace game
