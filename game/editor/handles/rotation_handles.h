#pragma once

#include "game/editor/handles/transform_handle.h"
#include "game/editor/ring/tool_ring.h"

namespace game {

// An item of a tool ring. Dragged around the ring, it turns the selection as far; a tap turns it on to the next step.
class RotationHandleBase : public TransformHandle {
public:
    struct RotationAxis {
        engine::Vec3 axis;
        int index;  // 0, 1, 2: x, y, z
        engine::Vec3 pivot = {};
    };

    bool incrementOnClick = true;
    int clickRotationIncrementFactor = 0;  // how many times the step of 90 degrees is halved, at most 3
    // Raised with the angles at which the drag began, and at which it is now
    engine::WiredEvent<float, float> onAngleChanged;

    // The rotation axis of the first object, as it was when the drag began, or as it is now. None: nothing is selected.
    std::optional<RotationAxis> TryGetRotationAxis(engine::Vec3 viewDirection) const;
    static float TurnToNextStep(float angle, float step);

    static void Describe(engine::Type<RotationHandleBase>&);

protected:
    virtual RotationAxis GetRotationAxis(engine::Vec3 viewDirection, engine::Quat rotation) const = 0;

private:
    game::TransformationType TransformationType() const override { return game::TransformationType::Rotation; }
    void OnPressed() override;
    void OnDragBegun(engine::Vec2, Operation&, const engine::Camera&) override;
    void ProcessDrag(engine::Vec2, Operation&, const engine::Camera&) override;
    void OnDragEnded() override { lockToken_.Dispose(); }

    ToolRing::LockToken lockToken_;
};

// Turns objects about one axis. An axis of the object counts in the direction that points to the viewer.
class RotationHandle final : public RotationHandleBase {
public:
    enum class Axis { X, Y, Z };
    enum class Space { Local, World };

    Axis axis = Axis::Y;
    Space space = Space::Local;

    static void Describe(engine::Type<RotationHandle>&);

private:
    RotationAxis GetRotationAxis(engine::Vec3 viewDirection, engine::Quat rotation) const override;
};
void Describe(engine::Type<RotationHandle::Axis>&);
void Describe(engine::Type<RotationHandle::Space>&);

// Turns objects about their axis that points most to the viewer.
class DynamicViewAxisRotationHandle final : public RotationHandleBase {
public:
    static RotationAxis GetBestAxis(engine::Vec3 viewDirection, engine::Quat rotation);

    static void Describe(engine::Type<DynamicViewAxisRotationHandle>&);

private:
    RotationAxis GetRotationAxis(engine::Vec3 view, engine::Quat rotation) const override {
        return GetBestAxis(view, rotation);
    }
};

}  // namespace game
