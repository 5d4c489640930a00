#include "game/editor/gizmos/scale_transform_gizmo.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

void ScaleTransformGizmo::UpdateGizmo() {
    const float size = GetDistanceMultiplier(Pivot()), box = size * boxSize;
    for (int axis = 0; axis < 3; axis++) {
        const Vec3 along = GizmoAxes()[axis], d1 = GizmoAxes()[axis + 1], d2 = GizmoAxes()[axis + 2];
        const Vec3 end = Pivot() + along * (size * Style().handleLength * handleScale_[axis]);
        handleLines_[axis].clear();
        handleSquares_[axis].clear();
        AddQuads(Pivot(), end, d1, d2, size * Style().handleWidth, handleLines_[axis]);
        AddQuads(end, end + along * box, d1, d2, box / 2, handleSquares_[axis]);
    }
    const Vec3 half = GizmoAxes()[0] * (box / 2);
    centreSquare_.clear();
    AddQuads(Pivot() - half, Pivot() + half, GizmoAxes()[1], GizmoAxes()[2], box / 2, centreSquare_);
}

void ScaleTransformGizmo::RenderGizmo() const {
    const auto colour = [&](Axis axis) { return ResolveHandleColor(axis, axis == CurrentAxis()); };
    for (const int axis : {2, 0, 1}) DrawQuads(handleLines_[axis], colour(AxisAt(axis)));
    for (const int axis : {0, 1, 2}) DrawQuads(handleSquares_[axis], colour(AxisAt(axis)));
    DrawQuads(centreSquare_, colour(Axis::Any));
}

TransformGizmo::Axis ScaleTransformGizmo::UpdateFromPointer(const Ray& ray) {
    if (DistanceToPlanes(centreSquare_, ray) <= Reach(boxSize)) return Axis::Any;
    const Axis cube = NearestAxis(handleSquares_, DistanceToPlanes, ray, Reach(boxSize));
    return cube != Axis::None ? cube : NearestAxis(handleLines_, DistanceToLine, ray, Reach(Style().handleWidth));
}

void ScaleTransformGizmo::HandleApplyTransformation(TransformOperation& operation) {
    const std::optional<Vec3> pointer = PointerOnPlane(TowardsCamera());
    if (!pointer || !operation.First()) return;
    const Axis axis = CurrentAxis();
    const Vec3 pull = axis == Axis::Any ? ViewCam().GetTransform().Right()
                                        : Geometry::DirectionInPlane(GizmoAxes()[IndexOf(axis)], TowardsCamera());
    const float barLength = Style().handleLength * GetDistanceMultiplier(Pivot());
    const float factor =
        Stepped(1 + scaleSpeedMultiplier * Dot(*pointer - startWorldPointer_, pull) / barLength, scaleIncrement);
    const auto along = [&](Axis each) { return axis == each || axis == Axis::Any ? factor : 1; };

    for (const Item& item : operation.Items())
        item.SetScaleAboutPivot(transformHelper->GetLocalScale(item, {along(Axis::X), along(Axis::Y), along(Axis::Z)}));
    operation.NotifyTransformationModified();

    const Vec3 start = operation.First()->state.scale, now = operation.First()->GetTransform().LocalScale();
    const auto stretch = [](float from, float to) { return from == 0 ? to : to / from; };
    handleScale_ = {stretch(start.x, now.x), stretch(start.y, now.y), stretch(start.z, now.z)};
}

void ScaleTransformGizmo::Describe(Type<ScaleTransformGizmo>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.ScaleTransformGizmo").Base<TransformGizmo>();
    t.Field("m_boxSize", &ScaleTransformGizmo::boxSize);
    t.Field("m_scaleSpeedMultiplier", &ScaleTransformGizmo::scaleSpeedMultiplier);
    t.Field("m_scaleIncrement", &ScaleTransformGizmo::scaleIncrement);
}

void ScaleGizmoHelper::OnClickToOpenScaleGizmo() {
    (Selection::Selected().size() > 1 ? uniformScaleToggle : rectScaleToggle)->Set(true);
}

void ScaleGizmoHelper::Describe(Type<ScaleGizmoHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.ScaleGizmoHelper").Base<Behaviour>();
    t.Field("m_uniformScaleToggle", &ScaleGizmoHelper::uniformScaleToggle);
    t.Field("m_rectScaleToggle", &ScaleGizmoHelper::rectScaleToggle);
    t.Method("OnClickToOpenScaleGizmo", &ScaleGizmoHelper::OnClickToOpenScaleGizmo);
}

}  // namespace game
