#include "game/editor/gizmos/scale_transform_gizmo.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Handles {

using namespace TransformGizmoInternal;

void ScaleTransformGizmo::UpdateGizmo() {
    const float size = GetDistanceMultiplier(Pivot()), box = size * m_boxSize;
    for (int axis = 0; axis < 3; axis++) {
        const Vec3 along = GizmoAxes()[axis], d1 = GizmoAxes()[axis + 1], d2 = GizmoAxes()[axis + 2];
        const Vec3 end = Pivot() + along * (size * Style().HandleLength * m_handleScale[axis]);
        m_handleLines[axis].clear();
        m_handleSquares[axis].clear();
        AddQuads(Pivot(), end, d1, d2, size * Style().HandleWidth, m_handleLines[axis]);
        AddQuads(end, end + along * box, d1, d2, box / 2, m_handleSquares[axis]);
    }
    const Vec3 half = GizmoAxes()[0] * (box / 2);
    m_centreSquare.clear();
    AddQuads(Pivot() - half, Pivot() + half, GizmoAxes()[1], GizmoAxes()[2], box / 2, m_centreSquare);
}

void ScaleTransformGizmo::RenderGizmo() const {
    const auto colour = [&](Axis axis) { return ResolveHandleColor(axis, axis == CurrentAxis()); };
    for (const int axis : {2, 0, 1}) DrawQuads(m_handleLines[axis], colour(AxisAt(axis)));
    for (const int axis : {0, 1, 2}) DrawQuads(m_handleSquares[axis], colour(AxisAt(axis)));
    DrawQuads(m_centreSquare, colour(Axis::Any));
}

TransformGizmo::Axis ScaleTransformGizmo::UpdateFromPointer(const Ray& ray) {
    if (DistanceToPlanes(m_centreSquare, ray) <= Reach(m_boxSize)) return Axis::Any;
    const Axis cube = NearestAxis(m_handleSquares, DistanceToPlanes, ray, Reach(m_boxSize));
    return cube != Axis::None ? cube : NearestAxis(m_handleLines, DistanceToLine, ray, Reach(Style().HandleWidth));
}

void ScaleTransformGizmo::HandleApplyTransformation(Transformation::TransformOperation& operation) {
    const std::optional<Vec3> pointer = PointerOnPlane(TowardsCamera());
    if (!pointer || !operation.First()) return;
    const Axis axis = CurrentAxis();
    const Vec3 pull = axis == Axis::Any ? ViewCam().GetTransform().Right()
                                        : Geometry::DirectionInPlane(GizmoAxes()[IndexOf(axis)], TowardsCamera());
    const float barLength = Style().HandleLength * GetDistanceMultiplier(Pivot());
    const float factor =
        Stepped(1 + m_scaleSpeedMultiplier * Dot(*pointer - m_startWorldPointer, pull) / barLength, m_scaleIncrement);
    const auto along = [&](Axis each) { return axis == each || axis == Axis::Any ? factor : 1; };

    for (const Item& item : operation.Items())
        item.SetScaleAboutPivot(m_transformHelper->GetLocalScale(item, {along(Axis::X), along(Axis::Y), along(Axis::Z)}));
    operation.NotifyTransformationModified();

    const Vec3 start = operation.First()->state.scale, now = operation.First()->GetTransform().LocalScale();
    const auto stretch = [](float from, float to) { return from == 0 ? to : to / from; };
    m_handleScale = {stretch(start.x, now.x), stretch(start.y, now.y), stretch(start.z, now.z)};
}

void ScaleTransformGizmo::Describe(Type<ScaleTransformGizmo>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.ScaleTransformGizmo").Base<TransformGizmo>();
    t.Field("m_boxSize", &ScaleTransformGizmo::m_boxSize);
    t.Field("m_scaleSpeedMultiplier", &ScaleTransformGizmo::m_scaleSpeedMultiplier);
    t.Field("m_scaleIncrement", &ScaleTransformGizmo::m_scaleIncrement);
}

void ScaleGizmoHelper::OnClickToOpenScaleGizmo() {
    (Selection::Selected().size() > 1 ? m_uniformScaleToggle : m_rectScaleToggle)->Set(true);
}

void ScaleGizmoHelper::Describe(Type<ScaleGizmoHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.ScaleGizmoHelper").Base<Behaviour>();
    t.Field("m_uniformScaleToggle", &ScaleGizmoHelper::m_uniformScaleToggle);
    t.Field("m_rectScaleToggle", &ScaleGizmoHelper::m_rectScaleToggle);
    t.Method("OnClickToOpenScaleGizmo", &ScaleGizmoHelper::OnClickToOpenScaleGizmo);
}

}  // namespace VYRGames::RuntimeEditor::Handles
