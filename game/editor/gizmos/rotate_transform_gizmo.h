#pragma once

#include "game/editor/gizmos/transform_gizmo.h"

namespace game {

// The near half of a ring about each axis. Between them, the selection turns freely like a ball.
class RotateTransformGizmo final : public TransformGizmo {
public:
    int circleDetail = 40;  // pieces of a whole ring, at least 16
    float rotateSpeedMultiplier = 1, allRotateSpeedMultiplier = 1;
    float rotateIncrement = 15;  // degrees
    bool allowAllRotateForMouseInput = true, allowAllRotateForTouchInput = true;

    static void Describe(engine::Type<RotateTransformGizmo>&);

private:
    game::TransformationType TransformationType() const override { return game::TransformationType::Rotation; }
    void UpdateGizmo() override;
    void RenderGizmo() const override;
    Axis UpdateFromPointer(const engine::Ray&) override;
    void OnStartGizmoDrag() override { startWorldPointer_ = PointerOnPlane(TowardsCamera()).value_or(Pivot()); }
    void HandleApplyTransformation(TransformOperation&) override;

    void AddCircle(engine::Vec3 axis, bool whole, Points&) const;
    engine::Quat FreeTurn() const;                      // how far this frame's pointer movement turns the object
    engine::Quat AxisTurn(engine::Vec3 pointer) const;  // how far it has turned since the drag began

    AxisVectors circlesLines_;
    Points viewCircle_;
    engine::Vec3 startWorldPointer_;
};

}  // namespace game
