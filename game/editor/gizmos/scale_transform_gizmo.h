#pragma once

#include "game/editor/gizmos/transform_gizmo.h"
#include "game/framework/ui/canvas_names.h"

namespace VYRGames::RuntimeEditor::Handles {

// A cube on a bar for each axis, and one in the middle for all three. Objects scale about their own pivots.
class ScaleTransformGizmo final : public TransformGizmo {
public:
    float m_boxSize = 0.03f;
    float m_scaleSpeedMultiplier = 1, m_scaleIncrement = 0.1f;

    static void Describe(engine::Type<ScaleTransformGizmo>&);

private:
    Transformation::TransformationType TransformationType() const override {
        return Transformation::TransformationType::Scale;
    }
    void UpdateGizmo() override;
    void RenderGizmo() const override;
    Axis UpdateFromPointer(const engine::Ray&) override;
    void OnStartGizmoDrag() override { m_startWorldPointer = PointerOnPlane(TowardsCamera()).value_or(Pivot()); }
    void HandleApplyTransformation(Transformation::TransformOperation&) override;
    void ResetTransformingState() override { m_handleScale = {1, 1, 1}; }

    AxisVectors m_handleLines, m_handleSquares;
    Points m_centreSquare;
    std::array<float, 3> m_handleScale{1, 1, 1};  // the bars stretch with the first object
    engine::Vec3 m_startWorldPointer;
};

// For the button of the scale tool: one object is scaled by its faces, several by axes.
class ScaleGizmoHelper final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Toggle> m_uniformScaleToggle, m_rectScaleToggle;

    void OnClickToOpenScaleGizmo();

    static void Describe(engine::Type<ScaleGizmoHelper>&);
};

}  // namespace VYRGames::RuntimeEditor::Handles
