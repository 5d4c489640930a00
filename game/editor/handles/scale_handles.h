#pragma once

#include "game/editor/handles/transform_handle.h"

namespace game {

// Scales the selection: dragged to twice the distance from the middle of the ring, it becomes twice as large. Each object
// scales about its own pivot.
class ScaleHandle : public TransformHandle {
public:
    engine::Ref<engine::Transform> toolRingCenter;

    static void Describe(engine::Type<ScaleHandle>&);

protected:
    game::TransformationType TransformationType() const override { return game::TransformationType::Scale; }
    void OnDragBegun(engine::Vec2, Operation&, const engine::Camera&) override;
    void ProcessDrag(engine::Vec2, Operation&, const engine::Camera&) override;

    virtual float Factor(engine::Vec2 displacement, engine::Vec2 atFirst) const {
        return Length(displacement) / Length(atFirst);
    }
    virtual engine::Vec3 FixedPoint(const Item& item) const { return item.GetInitialWorldPivot(); }

private:
    engine::Vec2 startCenter_, startDisplacement_;
};

// Scales the selection from the middle of the first object's base, which stays on the ground. Beyond the middle of the ring
// it stays as small as it can be.
class GrowScaleHandle final : public ScaleHandle {
public:
    static void Describe(engine::Type<GrowScaleHandle>&);

private:
    void OnDragBegun(engine::Vec2, Operation&, const engine::Camera&) override;
    float Factor(engine::Vec2 displacement, engine::Vec2 atFirst) const override;
    engine::Vec3 FixedPoint(const Item&) const override { return gizmoHandlePointBase_; }

    engine::Vec3 gizmoHandlePointBase_;
};

}  // namespace game
