#pragma once

#include "game/editor/gizmos/transform_gizmo.h"

namespace game {

// Three arrows, which move things along an axis, and three squares, which move them in the plane of two axes.
class MoveTransformGizmo final : public TransformGizmo {
public:
    float planesOpacity = 0.5f, planeSize = 0.035f, triangleSize = 0.03f;
    float moveSpeedMultiplier = 1;  // a factor for movements along the arrows

    static void Describe(engine::Type<MoveTransformGizmo>&);

private:
    game::TransformationType TransformationType() const override { return game::TransformationType::Position; }
    void UpdateGizmo() override;
    void RenderGizmo() const override;
    Axis UpdateFromPointer(const engine::Ray&) override;
    void OnStartGizmoDrag() override { lastFrameWorldPointer_ = PointerOnPlane(DragNormal()); }
    void HandleApplyTransformation(TransformOperation&) override;

    engine::Vec3 DragNormal() const { return isPlane_ ? GizmoAxes()[IndexOf(CurrentAxis())] : TowardsCamera(); }

    AxisVectors handleLines_, handlePlanes_, handleTriangles_;
    bool isPlane_ = false;  // the current handle is a square
    std::optional<engine::Vec3> lastFrameWorldPointer_;
};

}  // namespace game
