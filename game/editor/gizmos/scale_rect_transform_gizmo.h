#pragma once

#include "game/editor/gizmos/transform_gizmo.h"

namespace VYRGames::RuntimeEditor::Handles {

// A cube on each near face of the first selected object's box: it stretches the box while the opposite face stays. The
// cube in the middle scales all three axes, and leaves the object standing where it stands.
class ScaleRectTransformGizmo final : public TransformGizmo {
public:
    static constexpr int kNegativeX = 0, kPositiveX = 1, kNegativeY = 2, kPositiveY = 3, kNegativeZ = 4, kPositiveZ = 5;
    static constexpr int kCenter = 6, kHandleCount = 7;

    float m_boxSize = 0.03f;
    float m_radius = 0.8f;  // inches: a face's cube that would stand nearer to the middle on the screen is moved out
    float m_increment = 0.1f;

    static void Describe(engine::Type<ScaleRectTransformGizmo>&);

private:
    struct Handle {
        engine::Vec3 position;
        float visualOffset = 0;  // metres that it is shown further out
        Points geometry;         // empty: it is not shown
    };

    Transformation::TransformationType TransformationType() const override {
        return Transformation::TransformationType::Scale;
    }
    void UpdateGizmo() override;
    void RenderGizmo() const override;
    Axis UpdateFromPointer(const engine::Ray&) override;
    void OnStartGizmoDrag() override;
    void HandleApplyTransformation(Transformation::TransformOperation&) override;

    bool IsShown(int face) const;
    float VisualOffset(engine::Vec3 face) const;
    std::optional<float> Ratio() const;  // of the new size to the old

    std::array<Handle, kHandleCount> m_handles;
    std::array<engine::Vec3, kHandleCount> m_handlePositionsOnDrag;
    int m_currentHandle = -1;
    engine::Vec2 m_dragPointerOffset;  // from the true place of the grabbed handle on the screen
};

}  // namespace VYRGames::RuntimeEditor::Handles
