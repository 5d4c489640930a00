#include "game/editor/gizmos/move_transform_gizmo.h"

#include "engine/types/type.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Handles {

using namespace TransformGizmoInternal;

void MoveTransformGizmo::UpdateGizmo() {
    const float size = GetDistanceMultiplier(Pivot());
    const auto facingCamera = [&](Vec3 direction) { return Dot(TowardsCamera(), direction) >= 0 ? direction : -direction; };
    for (int axis = 0; axis < 3; axis++) {
        const Vec3 along = GizmoAxes()[axis], d1 = GizmoAxes()[axis + 1], d2 = GizmoAxes()[axis + 2];
        const Vec3 end = Pivot() + along * (size * Style().HandleLength);
        const float half = size * m_planeSize;
        for (AxisVectors* handles : {&m_handleLines, &m_handleTriangles, &m_handlePlanes}) (*handles)[axis].clear();
        AddQuads(Pivot(), end, d1, d2, size * Style().HandleWidth, m_handleLines[axis]);
        AddTriangles(end, along, d1, d2, size * m_triangleSize, m_handleTriangles[axis]);
        AddQuad(Pivot() + (facingCamera(d1) + facingCamera(d2)) * half, d1, d2, half, m_handlePlanes[axis]);
    }
}

void MoveTransformGizmo::RenderGizmo() const {
    const auto colour = [&](int axis, bool ofPlane) {
        return ResolveHandleColor(AxisAt(axis), AxisAt(axis) == CurrentAxis() && ofPlane == m_isPlane);
    };
    for (const int axis : {2, 0, 1}) DrawQuads(m_handleLines[axis], colour(axis, false));
    for (const int axis : {0, 1, 2}) DrawTriangles(m_handleTriangles[axis], colour(axis, false));
    for (const int axis : {2, 0, 1}) DrawQuads(m_handlePlanes[axis], colour(axis, true).WithAlpha(m_planesOpacity));
}

TransformGizmo::Axis MoveTransformGizmo::UpdateFromPointer(const Ray& ray) {
    Axis found = NearestAxis(m_handlePlanes, DistanceToPlanes, ray, Reach(m_planeSize));
    m_isPlane = found != Axis::None;
    if (found == Axis::None) found = NearestAxis(m_handleTriangles, DistanceToLine, ray, Reach(m_triangleSize));
    if (found == Axis::None) found = NearestAxis(m_handleLines, DistanceToLine, ray, Reach(Style().HandleWidth));
    return found;
}

void MoveTransformGizmo::HandleApplyTransformation(Transformation::TransformOperation& operation) {
    const std::optional<Vec3> pointer = PointerOnPlane(DragNormal());
    if (!pointer) return;
    Vec3 move = *pointer - std::exchange(m_lastFrameWorldPointer, pointer).value_or(*pointer);
    if (!m_isPlane) {
        const Vec3 along = GizmoAxes()[IndexOf(CurrentAxis())];
        move = along * (m_moveSpeedMultiplier * Dot(move, Geometry::DirectionInPlane(along, DragNormal())));
    }
    if (move == Vec3{}) return;
    for (const Item& item : operation.Items()) item.GetTransform().SetPosition(item.GetTransform().Position() + move);
    operation.NotifyTransformationModified();
}

void MoveTransformGizmo::Describe(Type<MoveTransformGizmo>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.MoveTransformGizmo").Base<TransformGizmo>();
    t.Field("m_planesOpacity", &MoveTransformGizmo::m_planesOpacity);
    t.Field("m_planeSize", &MoveTransformGizmo::m_planeSize);
    t.Field("m_triangleSize", &MoveTransformGizmo::m_triangleSize);
    t.Field("m_moveSpeedMultiplier", &MoveTransformGizmo::m_moveSpeedMultiplier);
}

}  // namespace VYRGames::RuntimeEditor::Handles
