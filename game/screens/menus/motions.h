#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "engine/ui/canvas/handlers.h"

namespace game {

// Turns its object round and round, like a turntable.
class RotateUserProfile final : public engine::Behaviour {
public:
    float rotationsPerMinute = 10;

    void OnUpdate() override;
    static void Describe(engine::Type<RotateUserProfile>&);
};

// Stays upright, with its back to the main camera: that is how a flat picture faces it.
class BillboardYLocked final : public engine::Behaviour {
public:
    void OnLateUpdate() override;
    static void Describe(engine::Type<BillboardYLocked>&);
};

// Lets the player turn the model with a finger. It spins on when the finger is lifted, and stops when a finger rests on it.
class ModelSpin final : public engine::Behaviour {
public:
    float rotationRate = 0.2f;        // degrees a pixel
    float rotationDampening = 0.95f;  // the share of its speed that is left after a frame

    void OnUpdate() override;
    static void Describe(engine::Type<ModelSpin>&);

private:
    void FollowFinger();

    engine::Vec2 rotationSpeed_;  // degrees a frame
    int staticTouchCount_ = 0;
    bool touchSpinActive_ = false;
};

// A row of pages on a canvas, which is dragged sideways and comes to rest on the nearest.
class ItemSwiper final : public engine::Behaviour,
                         public engine::ui::canvas::DragHandler,
                         public engine::ui::canvas::EndDragHandler {
public:
    std::vector<engine::Ref<engine::Transform>> items;

    void OnStart() override;
    void OnDrag(engine::ui::canvas::PointerEvent&) override;
    void OnEndDrag(engine::ui::canvas::PointerEvent&) override;
    static void Describe(engine::Type<ItemSwiper>&);

private:
    engine::Vec3 panelLocation_;  // where the row of pages rests
};

}  // namespace game
