#pragma once

#include "engine/ui/canvas/scrolling.h"
#include "game/framework/ui/lists/snap_geometry.h"
#include "game/framework/ui/widgets/toggle_buttons.h"

namespace game {

// A row or column of equal items that always comes to rest with one of them in place. Pointers drag, fling, roll and click
// it. For keys and pads it is one control: moves along it step through the items, moves across go to the item or leave.
// Items are the children of its content; indices count the inactive ones too. It needs a viewport.
class ScrollRectSnap : public ToggleableSelectable, public canvas::Scrolling, public INestedSelectable {
public:
    using Anchor = SnapAnchor;
    using ItemEvent = engine::Event<canvas::RectTransform*, int, int>;  // the item, its index, the index before

    Anchor anchor = Anchor::Center;
    bool flexibleAnchor = false;  // true: when a move leaves the view, the list changes its anchor to that side
    bool clickToSelect = true;
    bool scrollLocked = false;  // moves change only the selection
    bool scrollEnabled = true;  // whether pointers can scroll it
    bool autoSnapEnabled = true;
    bool constrained = false;  // true after SetConstraintLimits
    bool forceLockOnSmallContent = false;
    float timeBetweenIntervals = 0.25f;  // about the seconds that a move takes

    ItemEvent onItemFocus;        // the list has come to rest on an item
    ItemEvent onItemHover;        // another item passes the place where the list comes to rest
    ItemEvent onItemHighlighted;  // keys or code have moved to an item
    engine::Event<> onScrollRectSelected, onScrollRectDeselected;

    int SelectedIndex() const { return internalSelectionRaw_; }
    bool IsFocused() const { return settled_; }
    bool IsFocusSelectionDirty() const { return oldFocusSelection_ != internalSelectionRaw_; }
    float Interval() const { return Geometry().Interval(); }
    canvas::RectTransform* GetItem(int index) const;  // beyond the ends, the first or last one; nullptr: the list is empty
    canvas::RectTransform* GetCurrentItem() const { return GetItem(internalSelectionRaw_); }
    engine::SceneObject* GetInternalSelection() override;

    void MoveTo(int itemIndex, bool immediate) { MoveTo(itemIndex, false, immediate); }
    void MoveTo(int itemIndex, bool highlight, bool immediate);
    void MoveInDirection(canvas::Direction, bool highlight, bool immediate);
    bool CanMove(canvas::Direction) const;
    bool CanMoveLeft() const { return CanMove(canvas::Direction::Left); }
    bool CanMoveRight() const { return CanMove(canvas::Direction::Right); }
    bool CanMoveUp() const { return CanMove(canvas::Direction::Up); }
    bool CanMoveDown() const { return CanMove(canvas::Direction::Down); }
    void MoveLeft(bool highlight = false) { MoveInDirection(canvas::Direction::Left, highlight, !scrollEnabled); }
    void MoveRight(bool highlight = false) { MoveInDirection(canvas::Direction::Right, highlight, !scrollEnabled); }
    void MoveUp(bool highlight = false) { MoveInDirection(canvas::Direction::Up, highlight, !scrollEnabled); }
    void MoveDown(bool highlight = false) { MoveInDirection(canvas::Direction::Down, highlight, !scrollEnabled); }

    void SetConstraintLimits(int lower, int upper);
    void SetAsDragged(bool);  // call it while something else drags the list, such as a scrollbar
    void CenterAndLock();
    virtual void ForceUpdate() {}  // call it when the items have changed

    void OnEnable() override;
    void OnStart() override;
    void OnLateUpdate() override;
    void OnMove(canvas::MoveEvent&) override;
    void OnSelect(canvas::EventData&) override;
    void OnDeselect(canvas::EventData&) override;
    void OnSubmit(canvas::EventData&) override;
    void OnPointerDown(canvas::PointerEvent&) override;
    void OnPointerUp(canvas::PointerEvent&) override;
    void OnPointerEnter(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;
    void OnPointerClick(canvas::PointerEvent&) override;
    void OnPotentialDrag(canvas::PointerEvent&) override;
    void OnBeginDrag(canvas::PointerEvent&) override;
    void OnDrag(canvas::PointerEvent&) override;
    void OnEndDrag(canvas::PointerEvent&) override;
    void OnScroll(canvas::PointerEvent&) override;

    static void Describe(engine::Type<ScrollRectSnap>&);

protected:
    std::span<engine::Transform* const> Items() const;

    bool hasSelection_ = false, hover_ = false;  // whether the event system has selected it; whether a pointer is over it

private:
    // In scroll_snap.cpp: the positions of the items
    SnapGeometry Geometry() const;
    int GetActiveIndex(int index) const;
    int ActiveIndexToRawIndex(int slot) const;  // -1: there is none
    int CalculateNextIndex(bool forward) const;
    int FindSelected() const;  // the item that is nearest to its place of rest
    float Along(engine::Vec2 both) const { return horizontal ? both.x : both.y; }
    void SetAlong(float position);
    void SetInternalSelectionRaw(int index);
    void TravelTo(int index);
    bool HasArrived(const SnapGeometry&, float target) const;
    bool KeepSelectionValid();
    void Settle(float target);
    void Confine(const SnapGeometry&);
    void RaiseFocus();
    void CheckHoverState();

    // In scroll_snap_input.cpp: pointers and keys
    bool TakesPointers() const { return scrollEnabled && interactable && !Items().empty(); }
    bool TakesDrags(const canvas::PointerEvent&) const;
    bool IsCurrentOutOfView() const;
    void HighlightCurrent(bool);

    int lowerLimit_ = 0, upperLimit_ = 0;
    int internalSelectionRaw_ = 0, oldInternalSelectionRaw_ = 0, currentHoverSelection_ = 0, oldFocusSelection_ = 0;
    // Highlighted as long as it is selected, however the selection came about
    engine::Ref<engine::SceneObject> highlighted_;
    float travelStart_ = 0;  // the position where it set out for the selection
    bool started_ = false, settled_ = false, dragging_ = false, mouseDown_ = false;
    bool scrolling_ = false;          // true: the wheel chose the selection
    bool movementFromScroll_ = true;  // true: a pointer chose the selection, not a key
};

}  // namespace game
