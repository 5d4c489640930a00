#pragma once

#include "game/editor/gizmos/transform_gizmo.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// A cube on a bar for each axis, and one in the middle for all three. Objects scale about their own pivots.
class ScaleTransformGizmo final : public TransformGizmo {
public:
    float boxSize = 0.03f;
    float scaleSpeedMultiplier = 1, scaleIncrement = 0.1f;

    static void Describe(engine::Type<ScaleTransformGizmo>&);

private:
    game::TransformationType TransformationType() const override { return game::TransformationType::Scale; }
    void UpdateGizmo() override;
    void RenderGizmo() const override;
    Axis UpdateFromPointer(const engine::Ray&) override;
    void OnStartGizmoDrag() override { startWorldPointer_ = PointerOnPlane(TowardsCamera()).value_or(Pivot()); }
    void HandleApplyTransformation(TransformOperation&) override;
    void ResetTransformingState() override { handleScale_ = {1, 1, 1}; }

    AxisVectors handleLines_, handleSquares_;
    Points centreSquare_;
    std::array<float, 3> handleScale_{1, 1, 1};  // the bars stretch with the first object
    engine::Vec3 startWorldPointer_;
};

// For the button of the scale tool: a single object is scaled by its faces, several objects by axes.
class ScaleGizmoHelper final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Toggle> uniformScaleToggle, rectScaleToggle;

    void OnClickToOpenScaleGizmo();

    static void Describe(engine::Type<ScaleGizmoHelper>&);
};

}  // namespace game
