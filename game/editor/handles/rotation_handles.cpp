#include "game/editor/handles/rotation_handles.h"

#include "engine/types/type.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection.h"
#include "game/editor/viewport/view_camera.h"

using namespace engine;

namespace game {
namespace {

using TransformationUtils::RotateAround;

constexpr Vec3 kAxes[] = {Vec3::Right(), Vec3::Up(), Vec3::Forward()};

Vec3 TowardsViewer(Vec3 axis, Vec3 view) { return Dot(axis, view) < 0 ? axis : -axis; }

}  // namespace

std::optional<RotationHandleBase::RotationAxis> RotationHandleBase::TryGetRotationAxis(Vec3 view) const {
    const Item* dragged = Helper().IsDragging() ? Helper().DragOperation()->First() : nullptr;
    const SceneObject* selected = Selection::FirstSelectedAncestor();
    if (!dragged && !selected) return {};
    RotationAxis found = GetRotationAxis(view, dragged ? dragged->state.rotation : selected->GetTransform().Rotation());
    found.pivot = dragged ? dragged->GetInitialWorldPivot() : TransformationUtils::GetPivotPoint(*selected);
    return found;
}

void RotationHandleBase::OnDragBegun(Vec2, Operation&, const Camera&) {
    if (const auto* item = Get<ToolRingItem>()) lockToken_ = item->toolRing->LockToolRing();
}

void RotationHandleBase::ProcessDrag(Vec2 position, Operation& operation, const Camera& camera) {
    auto* onRing = Get<ToolRingItem>();
    const std::optional<RotationAxis> about = TryGetRotationAxis(camera.GetTransform().Forward());
    if (!onRing || !about) return;

    // Measured from the middle of the ring, which need not lie over the pivot. Otherwise the first step would be a jump.
    const Vec2 spoke = position - Flat(onRing->toolRing->GetTransform().Position());
    const float start = onRing->Angle(), angle = WrapAngle(std::atan2(spoke.x, spoke.y) / kRadians);
    for (const Item& item : operation.Items()) {
        item.GetTransform().SetPose(item.state.position, item.state.rotation);
        RotateAround(item.GetTransform(), about->pivot, Quat::AngleAxis(angle - start, about->axis));
    }
    onAngleChanged.Raise(start, angle);
    operation.NotifyTransformationModified();
    onRing->SetPositionOnRing(angle);
}

float RotationHandleBase::TurnToNextStep(float angle, float step) {
    constexpr float kCountsAsOnStep = 0.02f;
    const float past = angle - std::floor(angle / step) * step;
    return past < kCountsAsOnStep * step ? step : step - past;
}

void RotationHandleBase::OnPressed() {
    const Camera* camera = ViewCamera::Active();
    if (!incrementOnClick || IsDragging() || !camera) return;
    const std::optional<RotationAxis> about = TryGetRotationAxis(camera->GetTransform().Forward());
    if (!about) return;

    // Rounded first: an angle may be a hair short of the step to which it was turned, and the next tap would then only add
    // that hair.
    constexpr float kHair = 0.001f;
    const float now = Dot(Selection::FirstSelectedAncestor()->GetTransform().EulerAngles(), kAxes[about->index]);
    const float step = 90.f / float(1 << std::clamp(clickRotationIncrementFactor, 0, 3));
    const Quat turn =
        Quat::AngleAxis(TurnToNextStep(std::round(now / kHair) * kHair + kHair / 10, step), kAxes[about->index]);
    Helper().TransformSelection(TransformationType(), [&](const Item& item) {
        RotateAround(item.GetTransform(), item.GetCurrentWorldPivot(), turn);
    });
}

RotationHandleBase::RotationAxis RotationHandle::GetRotationAxis(Vec3 view, Quat rotation) const {
    const int index = int(axis);
    return {space == Space::World ? kAxes[index] : TowardsViewer(rotation * kAxes[index], view), index};
}

RotationHandleBase::RotationAxis DynamicViewAxisRotationHandle::GetBestAxis(Vec3 view, Quat rotation) {
    const Vec3* best = std::ranges::max_element(kAxes, {}, [&](Vec3 axis) { return std::abs(Dot(rotation * axis, view)); });
    return {TowardsViewer(rotation * *best, view), int(best - kAxes)};
}

void RotationHandleBase::Describe(Type<RotationHandleBase>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.RotationHandleBase").Base<TransformHandle>();
    t.Field("m_incrementOnClick", &RotationHandleBase::incrementOnClick);
    t.Field("m_clickRotationIncrementFactor", &RotationHandleBase::clickRotationIncrementFactor);
    t.Field("m_onAngleChanged", &RotationHandleBase::onAngleChanged);
}

void Describe(Type<RotationHandle::Axis>& t) {
    using enum RotationHandle::Axis;
    t.Name("VYRGames.RuntimeEditor.Handles.RotationHandle+Axis").Value("X", X).Value("Y", Y).Value("Z", Z);
}

void Describe(Type<RotationHandle::Space>& t) {
    using enum RotationHandle::Space;
    t.Name("VYRGames.RuntimeEditor.Handles.RotationHandle+Space").Value("Local", Local).Value("World", World);
}

void RotationHandle::Describe(Type<RotationHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.RotationHandle").Base<RotationHandleBase>();
    t.Field("m_axis", &RotationHandle::axis);
    t.Field("m_space", &RotationHandle::space);
}

void DynamicViewAxisRotationHandle::Describe(Type<DynamicViewAxisRotationHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.DynamicViewAxisRotationHandle").Base<RotationHandleBase>();
}

}  // namespace game
