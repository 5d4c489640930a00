#pragma once

#include "engine/scene/component.h"
#include "engine/ui/canvas/pointer_event.h"
#include "game/framework/ui/canvas_names.h"

// How controls deal with pads and with each other.
namespace game {

enum class ActionableType {
    None,
    Left,
    Right,
    Up,
    Down,
    Action1,
    Action2,
    Action3,
    Action4,
    Options,
    LeftBumper,
    RightBumper,
    LeftTrigger,
    RightTrigger,
    DPadLeft,
    DPadRight,
    DPadUp,
    DPadDown,
    LeftStickButton,
    RightStickButton,
    Confirm = Action1,
    Cancel = Action2,
};
void Describe(engine::Type<ActionableType>&);

// A button of a pad in the guise of a pointer.
class VirtualPointerEvent final : public canvas::PointerEvent {
public:
    explicit VirtualPointerEvent(ActionableType type) : type_(type) {}

    ActionableType Type() const { return type_; }

private:
    ActionableType type_;
};
inline const VirtualPointerEvent* AsVirtual(const canvas::PointerEvent& event) {  // nullptr: a finger or the mouse
    return dynamic_cast<const VirtualPointerEvent*>(&event);
}

// A control that decides by itself what arrow keys and sticks do on it.
struct INavigable {
    virtual void MoveLeft() = 0;
    virtual void MoveRight() = 0;
    virtual void MoveUp() = 0;
    virtual void MoveDown() = 0;
};
void MoveNavigable(INavigable&, canvas::Direction);

// A control that is selected in place of one of its items.
struct INestedSelectable {
    virtual engine::SceneObject* GetInternalSelection() = 0;
};

// A button that stays on until it is turned off; see ButtonToggleGroup.
struct IToggleable {
    virtual void SetInteractable(bool) = 0;
    virtual bool Selected() const = 0;
    virtual void DeSelect() = 0;
};

constexpr bool IsHorizontal(canvas::Direction way) {
    return way == canvas::Direction::Left || way == canvas::Direction::Right;
}
constexpr bool IsVertical(canvas::Direction way) { return way == canvas::Direction::Up || way == canvas::Direction::Down; }
engine::Vec2 VectorOf(canvas::Direction);  // of length 1, y up; zero for None

namespace BlockableExtensions {

// Where a move leads; nullptr: nowhere. What lies in the lane of the source comes first, then what lies straight ahead; of
// those that are about as good, the nearest.
canvas::Selectable* FindSelectableUnblocked(const canvas::Selectable& source, engine::Vec2 dir);

}  // namespace BlockableExtensions

namespace SelectionHighlightUtility {

// Lets an object look as if a pointer were over it, or no longer. What is IToggleable keeps its look.
void Highlight(engine::SceneObject*, bool highlighted);
void PlaceOn(canvas::PointerEvent&, const engine::Component& target);

}  // namespace SelectionHighlightUtility
}  // namespace game
