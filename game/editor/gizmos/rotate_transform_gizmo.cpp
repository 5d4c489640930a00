#include "game/editor/gizmos/rotate_transform_gizmo.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void RotateTransformGizmo::UpdateGizmo() {
    for (int axis = 0; axis < 3; axis++) AddCircle(GizmoAxes()[axis], false, circlesLines_[axis]);
    AddCircle(TowardsCamera(), true, viewCircle_);
}

void RotateTransformGizmo::AddCircle(Vec3 axis, bool whole, Points& points) const {
    points.clear();
    if (circleDetail == std::numeric_limits<int>::max()) return;
    const float size = GetDistanceMultiplier(Pivot()), radius = size * Style().handleLength;
    const int pieces = std::max(circleDetail, 16);
    const Quat step = Quat::AngleAxis(360.f / float(pieces), axis);

    // Begins on the far side, so that the near half is drawn in one go: the hit test treats the points as one line.
    Vec3 spoke = Geometry::DirectionInPlane(-TowardsCamera(), axis);
    whole = whole || spoke == Vec3{};
    if (whole) spoke = Quat::FromTo(Vec3::Forward(), axis) * Vec3::Up();
    for (int i = 0; i < pieces; i++) {
        const Vec3 next = step * spoke, outwards = Normalise(spoke + next);
        if (whole || Dot(outwards, TowardsCamera()) > 0)
            AddQuads(Pivot() + spoke * radius, Pivot() + next * radius, outwards, axis, size * Style().handleWidth, points);
        spoke = next;
    }
}

void RotateTransformGizmo::RenderGizmo() const {
    DrawQuads(viewCircle_, ResolveHandleColor(Axis::Any, CurrentAxis() == Axis::Any));
    for (int axis = 0; axis < 3; axis++)
        DrawQuads(circlesLines_[axis], ResolveHandleColor(AxisAt(axis), AxisAt(axis) == CurrentAxis()));
}

TransformGizmo::Axis RotateTransformGizmo::UpdateFromPointer(const Ray& ray) {
    const Axis ring = NearestAxis(circlesLines_, DistanceToLine, ray, Reach(Style().handleWidth));
    const bool allowsAll =
        CurrentInputPointer().IsTouchPointer() ? allowAllRotateForTouchInput : allowAllRotateForMouseInput;
    if (ring != Axis::None || !allowsAll) return ring;
    const std::optional<Vec3> point = PointerOnPlane(TowardsCamera());
    return point && Distance(*point, Pivot()) <= Style().handleLength * GetDistanceMultiplier(Pivot()) ? Axis::Any
                                                                                                       : Axis::None;
}

void RotateTransformGizmo::HandleApplyTransformation(TransformOperation& operation) {
    const std::optional<Vec3> pointer = PointerOnPlane(TowardsCamera());
    if (!pointer) return;
    const bool free = CurrentAxis() == Axis::Any;
    const Quat turn = free ? FreeTurn() : AxisTurn(*pointer);
    for (const Item& item : operation.Items()) {
        if (!free) item.Untransform();
        const Vec3 centre = UseCenterPivot() ? Pivot() : item.GetCurrentWorldPivot();
        TransformationUtils::RotateAround(item.GetTransform(), centre, turn);
    }
    if (turn != Quat{}) operation.NotifyTransformationModified();
}

Quat RotateTransformGizmo::FreeTurn() const {
    const Vec3 axis =
        ViewCam().GetTransform().DirectionToWorld({PointerDelta().y, -PointerDelta().x, 0});  // pixels become degrees
    const float speed = allRotateSpeedMultiplier * (transformHelper->IsIncrementing() ? rotateIncrement : 1);
    return axis == Vec3{} ? Quat{} : Quat::AngleAxis(Length(axis) * speed, Normalise(axis));
}

Quat RotateTransformGizmo::AxisTurn(Vec3 pointer) const {
    const Vec3 axis = GizmoAxes()[IndexOf(CurrentAxis())];
    Vec3 tangent = Cross(axis, TowardsCamera());  // direction of the ring at the point nearest to the camera
    if (Dot(tangent, tangent) < 1e-4f)
        tangent = Cross(axis, startWorldPointer_ - Pivot());  // the ring is seen flat: its direction where it was grabbed
    const float pulled = Dot(pointer - startWorldPointer_, Normalise(tangent)) / GetDistanceMultiplier(Pivot());
    return Quat::AngleAxis(Stepped(pulled * 100 * rotateSpeedMultiplier, rotateIncrement), axis);
}

void RotateTransformGizmo::Describe(Type<RotateTransformGizmo>& t) {
    using Gizmo = RotateTransformGizmo;
    t.Name("VYRGames.RuntimeEditor.Handles.RotateTransformGizmo").Base<TransformGizmo>();
    t.Field("m_circleDetail", &Gizmo::circleDetail);
    t.Field("m_rotateSpeedMultiplier", &Gizmo::rotateSpeedMultiplier);
    t.Field("m_allRotateSpeedMultiplier", &Gizmo::allRotateSpeedMultiplier);
    t.Field("m_rotateIncrement", &Gizmo::rotateIncrement);
    t.Field("m_allowAllRotateForMouseInput", &Gizmo::allowAllRotateForMouseInput);
    t.Field("m_allowAllRotateForTouchInput", &Gizmo::allowAllRotateForTouchInput);
}

}  // namespace game
