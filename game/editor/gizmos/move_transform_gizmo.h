#pragma once

#include "game/editor/gizmos/transform_gizmo.h"

namespace VYRGames::RuntimeEditor::Handles {

// Three arrows to move along an axis, and three squares to move square to one.
class MoveTransformGizmo final : public TransformGizmo {
public:
    float m_planesOpacity = 0.5f, m_planeSize = 0.035f, m_triangleSize = 0.03f;
    float m_moveSpeedMultiplier = 1;  // of the arrows

    static void Describe(engine::Type<MoveTransformGizmo>&);

private:
    Transformation::TransformationType TransformationType() const override {
        return Transformation::TransformationType::Position;
    }
    void UpdateGizmo() override;
    void RenderGizmo() const override;
    Axis UpdateFromPointer(const engine::Ray&) override;
    void OnStartGizmoDrag() override { m_lastFrameWorldPointer = PointerOnPlane(DragNormal()); }
    void HandleApplyTransformation(Transformation::TransformOperation&) override;

    engine::Vec3 DragNormal() const { return m_isPlane ? GizmoAxes()[IndexOf(CurrentAxis())] : TowardsCamera(); }

    AxisVectors m_handleLines, m_handlePlanes, m_handleTriangles;
    bool m_isPlane = false;  // the current handle is a square
    std::optional<engine::Vec3> m_lastFrameWorldPointer;
};

}  // namespace VYRGames::RuntimeEditor::Handles
