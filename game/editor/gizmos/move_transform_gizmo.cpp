#include "game/editor/gizmos/move_transform_gizmo.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void MoveTransformGizmo::UpdateGizmo() {
    const float size = GetDistanceMultiplier(Pivot());
    const auto facingCamera = [&](Vec3 direction) { return Dot(TowardsCamera(), direction) >= 0 ? direction : -direction; };
    for (int axis = 0; axis < 3; axis++) {
        const Vec3 along = GizmoAxes()[axis], d1 = GizmoAxes()[axis + 1], d2 = GizmoAxes()[axis + 2];
        const Vec3 end = Pivot() + along * (size * Style().handleLength);
        const float half = size * planeSize;
        for (AxisVectors* handles : {&handleLines_, &handleTriangles_, &handlePlanes_}) (*handles)[axis].clear();
        AddQuads(Pivot(), end, d1, d2, size * Style().handleWidth, handleLines_[axis]);
        AddTriangles(end, along, d1, d2, size * triangleSize, handleTriangles_[axis]);
        AddQuad(Pivot() + (facingCamera(d1) + facingCamera(d2)) * half, d1, d2, half, handlePlanes_[axis]);
    }
}

void MoveTransformGizmo::RenderGizmo() const {
    const auto colour = [&](int axis, bool ofPlane) {
        return ResolveHandleColor(AxisAt(axis), AxisAt(axis) == CurrentAxis() && ofPlane == isPlane_);
    };
    for (const int axis : {2, 0, 1}) DrawQuads(handleLines_[axis], colour(axis, false));
    for (const int axis : {0, 1, 2}) DrawTriangles(handleTriangles_[axis], colour(axis, false));
    for (const int axis : {2, 0, 1}) DrawQuads(handlePlanes_[axis], colour(axis, true).WithAlpha(planesOpacity));
}

TransformGizmo::Axis MoveTransformGizmo::UpdateFromPointer(const Ray& ray) {
    Axis found = NearestAxis(handlePlanes_, DistanceToPlanes, ray, Reach(planeSize));
    isPlane_ = found != Axis::None;
    if (found == Axis::None) found = NearestAxis(handleTriangles_, DistanceToLine, ray, Reach(triangleSize));
    if (found == Axis::None) found = NearestAxis(handleLines_, DistanceToLine, ray, Reach(Style().handleWidth));
    return found;
}

void MoveTransformGizmo::HandleApplyTransformation(TransformOperation& operation) {
    const std::optional<Vec3> pointer = PointerOnPlane(DragNormal());
    if (!pointer) return;
    Vec3 move = *pointer - std::exchange(lastFrameWorldPointer_, pointer).value_or(*pointer);
    if (!isPlane_) {
        const Vec3 along = GizmoAxes()[IndexOf(CurrentAxis())];
        move = along * (moveSpeedMultiplier * Dot(move, Geometry::DirectionInPlane(along, DragNormal())));
    }
    if (move == Vec3{}) return;
    for (const Item& item : operation.Items()) item.GetTransform().SetPosition(item.GetTransform().Position() + move);
    operation.NotifyTransformationModified();
}

void MoveTransformGizmo::Describe(Type<MoveTransformGizmo>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.MoveTransformGizmo").Base<TransformGizmo>();
    t.Field("m_planesOpacity", &MoveTransformGizmo::planesOpacity);
    t.Field("m_planeSize", &MoveTransformGizmo::planeSize);
    t.Field("m_triangleSize", &MoveTransformGizmo::triangleSize);
    t.Field("m_moveSpeedMultiplier", &MoveTransformGizmo::moveSpeedMultiplier);
}

}  // namespace game
