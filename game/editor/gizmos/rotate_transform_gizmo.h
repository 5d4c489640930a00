#pragma once

#include "game/editor/gizmos/transform_gizmo.h"

namespace VYRGames::RuntimeEditor::Handles {

// The near half of a ring about each axis. Between them, the selection turns freely like a ball.
class RotateTransformGizmo final : public TransformGizmo {
public:
    int m_circleDetail = 40;  // pieces of a whole ring, at least 16
    float m_rotateSpeedMultiplier = 1, m_allRotateSpeedMultiplier = 1;
    float m_rotateIncrement = 15;  // degrees
    bool m_allowAllRotateForMouseInput = true, m_allowAllRotateForTouchInput = true;

    static void Describe(engine::Type<RotateTransformGizmo>&);

private:
    Transformation::TransformationType TransformationType() const override {
        return Transformation::TransformationType::Rotation;
    }
    void UpdateGizmo() override;
    void RenderGizmo() const override;
    Axis UpdateFromPointer(const engine::Ray&) override;
    void OnStartGizmoDrag() override { m_startWorldPointer = PointerOnPlane(TowardsCamera()).value_or(Pivot()); }
    void HandleApplyTransformation(Transformation::TransformOperation&) override;

    void AddCircle(engine::Vec3 axis, bool whole, Points&) const;
    engine::Quat FreeTurn() const;                      // of this frame
    engine::Quat AxisTurn(engine::Vec3 pointer) const;  // since the drag began

    AxisVectors m_circlesLines;
    Points m_viewCircle;
    engine::Vec3 m_startWorldPointer;
};

}  // namespace VYRGames::RuntimeEditor::Handles
