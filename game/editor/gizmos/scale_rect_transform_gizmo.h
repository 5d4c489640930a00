#pragma once

#include "game/editor/gizmos/transform_gizmo.h"

namespace game {

// A cube on each near face of the first selected object's box: it stretches the box while the opposite face stays. The
// cube in the middle scales all three axes, and leaves the object standing where it stands.
class ScaleRectTransformGizmo final : public TransformGizmo {
public:
    static constexpr int kNegativeX = 0, kPositiveX = 1, kNegativeY = 2, kPositiveY = 3, kNegativeZ = 4, kPositiveZ = 5;
    static constexpr int kCenter = 6, kHandleCount = 7;

    float boxSize = 0.03f;
    float radius = 0.8f;  // inches: a face's cube that would stand nearer to the middle on the screen is moved out
    float increment = 0.1f;

    static void Describe(engine::Type<ScaleRectTransformGizmo>&);

private:
    struct Handle {
        engine::Vec3 position;
        float visualOffset = 0;  // how many metres further out the handle is shown
        Points geometry;         // empty: the handle isn't shown
    };

    game::TransformationType TransformationType() const override { return game::TransformationType::Scale; }
    void UpdateGizmo() override;
    void RenderGizmo() const override;
    Axis UpdateFromPointer(const engine::Ray&) override;
    void OnStartGizmoDrag() override;
    void HandleApplyTransformation(TransformOperation&) override;

    bool IsShown(int face) const;
    float VisualOffset(engine::Vec3 face) const;
    std::optional<float> Ratio() const;  // the new size divided by the old one

    std::array<Handle, kHandleCount> handles_;
    std::array<engine::Vec3, kHandleCount> handlePositionsOnDrag_;
    int currentHandle_ = -1;
    engine::Vec2 dragPointerOffset_;  // how far the pointer was from the true place of the grabbed handle on the screen
};

}  // namespace game
