#pragma once

#include <vector>

#include "engine/ui/canvas/controls.h"
#include "game/framework/ui/input/navigation.h"

// One control that is selected in place of many buttons. It makes the current button look as if a pointer were over it, and
// passes presses on to it. The buttons themselves shouldn't take part in navigation.
namespace game {

// Its buttons form a ring, from left to right.
class VirtualSelectableGroup : public canvas::Selectable, public canvas::PointerClickHandler, public canvas::SubmitHandler {
public:
    using Buttons = std::vector<engine::Ref<canvas::Button>>;

    bool enableNavigationEvents = true;
    ActionableType previousAction = ActionableType::Left, nextAction = ActionableType::Right;
    ActionableType clickAction = ActionableType::None;  // None: any action clicks

    void SetMembers(Buttons, canvas::Button* defaultButton);
    void SetDefaultButton(canvas::Button*);                     // throws if the button isn't a member
    void SetIndex(int);                                         // the new one is not highlighted yet
    canvas::Button* Current() const { return Member(index_); }  // nullptr: there are no members
    engine::SceneObject* GetDefaultSelectedObject() const { return Current() ? &Current()->GetObject() : nullptr; }

    void OnAwake() override;
    void OnMove(canvas::MoveEvent&) override;
    void OnSelect(canvas::EventData&) override;
    void OnDeselect(canvas::EventData&) override;
    void OnSubmit(canvas::EventData&) override;
    void OnPointerEnter(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;
    void OnPointerDown(canvas::PointerEvent&) override;
    void OnPointerUp(canvas::PointerEvent&) override;
    void OnPointerClick(canvas::PointerEvent&) override;

    static void Describe(engine::Type<VirtualSelectableGroup>&);

protected:
    canvas::Button* Member(int at) const;
    bool IsUsable(int at) const;
    void Highlight(int at, bool) const;
    void GoTo(int at);  // selects the item and scrolls to it
    virtual void FindNextElement(ActionableType);
    virtual canvas::Button* ButtonFor(const canvas::PointerEvent&) const;  // the button that gets this event; nullptr: none

    Buttons buttons_;
    int index_ = 0, oldIndex_ = 0;

private:
    void Listen();

    engine::Ref<canvas::Button> defaultButton_;
    std::vector<engine::Subscription> clicks_;
};

// For buttons that lie side by side and below each other. Moves never leave it.
class VirtualSelectableGrid : public VirtualSelectableGroup {
public:
    ActionableType upAction = ActionableType::Up, downAction = ActionableType::Down;
    bool preferClosest = true;  // true: moves go by where the buttons lie. False: by their cells in a table
    int numRows = 1;            // cells in each row of that table; a wide button fills several
    engine::Event<canvas::Button*> onSelectionChanged;

    void SetMembers(Buttons, canvas::Button* defaultButton, int numRows);
    void SetNewColumnIndex(int run);  // to the nearest cell in that row of the table

    void OnMove(canvas::MoveEvent&) override;
    void OnPointerEnter(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;

    static void Describe(engine::Type<VirtualSelectableGrid>&);

private:
    void FindNextElement(ActionableType) override;
    void Choose(int cell);
    // This and the next function return the present index if there is no other cell
    int FindNextGridCell(engine::Vec2 direction) const;
    int FindCellHorizontal(int step) const;
    int FindCellVertical(int step) const;
    engine::Vec3 PlaceOf(int cell) const;
};

// Buttons of the pad reach its special keys directly; the current key stays.
class VirtualSelectableKeyboardGrid final : public VirtualSelectableGrid, public canvas::CancelHandler {
public:
    static constexpr ActionableType BACKSPACE = ActionableType::Action2, CAPSLOCK = ActionableType::Action3,
                                    SYMBOLS = ActionableType::Action4, ENTER = ActionableType::Options,
                                    CARATLEFT = ActionableType::LeftBumper, CARATRIGHT = ActionableType::RightBumper;

    engine::Ref<canvas::Button> backspaceButton, enterButton, capsLockButton, symbolsButton, caratLeftButton,
        caratRightButton;

    void OnCancel(canvas::EventData&) override;
    void OnPointerEnter(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;
    void OnPointerClick(canvas::PointerEvent&) override;

    static void Describe(engine::Type<VirtualSelectableKeyboardGrid>&);

private:
    canvas::Button* ButtonFor(const canvas::PointerEvent&) const override;
    canvas::Button* SpecialFor(const canvas::PointerEvent&) const;
};

}  // namespace game
