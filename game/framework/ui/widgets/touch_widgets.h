#pragma once

#include "engine/core/shapes.h"
#include "game/framework/ui/input/navigation_input_module.h"
#include "game/framework/ui/widgets/button_extended.h"

// Widgets that follow a pointer while it moves.
namespace game {

// Left and right under one finger. Its canvas needs a RectAreaRaycaster.
class ButtonDPad final : public engine::Behaviour, public IPointerHoverHandler, public canvas::PointerExitHandler {
public:
    using Requires = engine::TypeList<canvas::RectTransform>;

    engine::Ref<canvas::Image> left, right;
    engine::Colour onColor{1, 1, 1, 0.2f}, offColor{1, 1, 1, 1}, disabledColor{1, 1, 1, 0.2f};
    float fadeDuration = 0.2f;
    bool requireDownState = false;  // true: only presses that began on the widget count
    bool interactable = true;
    engine::WiredEvent<engine::Vec2> onValueChanged;

    engine::Vec2 Axis() const { return axis_; }  // x from -1 at its left edge to 1

    void OnPointerHover(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdate() override;

    static void Describe(engine::Type<ButtonDPad>&);

private:
    void ShowArrow(canvas::Image&, engine::Colour& shown, bool isOn) const;

    engine::Vec2 axis_;
    engine::Colour shownLeft_, shownRight_;
};

// A button that can be dragged around. The release of a drag does not click.
class ButtonDraggable final : public ButtonExtended, public canvas::BeginDragHandler, public canvas::DragHandler {
public:
    engine::Rect viewportBounds{0, 0, 1, 1};  // the part of the screen that it can't leave, as shares of the screen

    void OnBeginDrag(canvas::PointerEvent&) override;
    void OnDrag(canvas::PointerEvent&) override;

    static void Describe(engine::Type<ButtonDraggable>&);

private:
    void MoveUnder(engine::Vec2 local, engine::Vec2 screen, engine::Camera*);
    void Confine(engine::Camera*);

    engine::Vec2 localDragStart_;
};

// Turns drags inside it into steps. They are named for what comes into view: a drag to the left is Right, one down is Up.
class SwipeInputZone final : public engine::Behaviour,
                             public canvas::PointerDownHandler,
                             public canvas::PointerUpHandler,
                             public canvas::DragHandler {
public:
    using Requires = engine::TypeList<canvas::RectTransform>;

    struct IListener {
        virtual void Up() = 0;
        virtual void Down() = 0;
        virtual void Left() = 0;
        virtual void Right() = 0;
    };

    bool horizontal = false, vertical = false;
    float horizontalThreshold = 0, verticalThreshold = 0;  // percent of its width and height

    // The listener must outlive this zone, or be replaced with nullptr
    void RegisterListener(IListener* one) { listener_ = one; }

    void OnPointerDown(canvas::PointerEvent&) override { tracking_ = true; }
    void OnPointerUp(canvas::PointerEvent&) override { Abandon(); }
    void OnDrag(canvas::PointerEvent&) override;

    static void Describe(engine::Type<SwipeInputZone>&);

private:
    void Abandon() { tracking_ = false, currentSwipe_ = {}; }

    IListener* listener_ = nullptr;
    engine::Vec2 currentSwipe_;  // pixels since the last step
    bool tracking_ = false;
};

}  // namespace game
