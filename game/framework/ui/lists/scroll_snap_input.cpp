#include "engine/render/camera.h"
#include "game/framework/scene/controls.h"
#include "game/framework/ui/input/navigation_input_module.h"
#include "game/framework/ui/lists/scroll_snap.h"

// What a player does to a snapping list.
using namespace engine;

namespace game {

static constexpr float CLICK_TO_SELECT_MAX_VELOCITY = 5;  // units a second
static constexpr float kFling = 0.1f;                     // lengths of the content a second

// ---- Keys and pads

void ScrollRectSnap::HighlightCurrent(bool on) {
    const Ref<SceneObject> before = std::exchange(highlighted_, on ? GetInternalSelection() : nullptr);
    if (before == highlighted_) return;
    SelectionHighlightUtility::Highlight(before.Get(), false);
    SelectionHighlightUtility::Highlight(highlighted_.Get(), true);
}

void ScrollRectSnap::OnSelect(canvas::EventData& data) {
    internalSelectionRaw_ = std::max(std::min(internalSelectionRaw_, int(Items().size()) - 1), 0);
    HighlightCurrent(true);
    onItemHighlighted.Raise(GetCurrentItem(), internalSelectionRaw_, oldInternalSelectionRaw_);
    Selectable::OnSelect(data);
    hasSelection_ = true;
    onScrollRectSelected.Raise();
}
void ScrollRectSnap::OnDeselect(canvas::EventData& data) {
    HighlightCurrent(false);
    Selectable::OnDeselect(data);
    hasSelection_ = false;
    onScrollRectDeselected.Raise();
}
void ScrollRectSnap::OnSubmit(canvas::EventData& data) {
    if (auto* taker = GetCurrentItem() ? GetCurrentItem()->Get<canvas::SubmitHandler>(Where::Below) : nullptr)
        taker->OnSubmit(data);
}

void ScrollRectSnap::OnMove(canvas::MoveEvent& event) {
    using enum canvas::Direction;
    const canvas::Direction way = event.direction;
    if (way == None) return;
    const bool isAlong = horizontal ? IsHorizontal(way) : IsVertical(way);
    if (isAlong && CanMove(way)) {
        movementFromScroll_ = false;
        MoveInDirection(way, true, false);
        if (!flexibleAnchor || !IsCurrentOutOfView()) return;
        anchor = way == Left ? Anchor::Left : way == Up ? Anchor::Top : way == Right ? Anchor::Right : Anchor::Bottom;
        TravelTo(internalSelectionRaw_);
    } else if (auto* item = !isAlong && GetCurrentItem() ? GetCurrentItem()->Get<INavigable>(Where::Below) : nullptr) {
        MoveNavigable(*item, way);
    } else if (!isAlong || way == Right || way == Down) {
        Selectable::MoveTo(Find(way));
    }
}

bool ScrollRectSnap::IsCurrentOutOfView() const {
    const auto item = GetCurrentItem()->Corners(), view = viewport->Corners();
    const auto along = [this](Vec3 corner) { return Along({corner.x, corner.y}); };
    const float slack = (along(view[2]) - along(view[0])) / 1000;
    return along(item[0]) < along(view[0]) - slack || along(item[2]) > along(view[2]) + slack;
}

// ---- Presses and the wheel

void ScrollRectSnap::OnPointerDown(canvas::PointerEvent& event) {
    if (!TakesPointers()) return;
    mouseDown_ = true;
    ToggleableSelectable::OnPointerDown(event);
}
void ScrollRectSnap::OnPointerUp(canvas::PointerEvent& event) {
    if (std::exchange(mouseDown_, false)) ToggleableSelectable::OnPointerUp(event);
}
void ScrollRectSnap::OnPointerEnter(canvas::PointerEvent& event) {
    ToggleableSelectable::OnPointerEnter(event);
    hover_ = true;
}
void ScrollRectSnap::OnPointerExit(canvas::PointerEvent& event) {
    ToggleableSelectable::OnPointerExit(event);
    hover_ = false;
}

void ScrollRectSnap::OnPointerClick(canvas::PointerEvent& event) {
    if (AsVirtual(event)) {
        if (SceneObject* item = GetInternalSelection()) canvas::Send(*item, &PointerClickHandler::OnPointerClick, event);
        return LogSelection("Click");
    }
    const bool isAtRest = settled_ && !dragging_ && !event.dragging && Length(velocity) < CLICK_TO_SELECT_MAX_VELOCITY;
    if (!clickToSelect || !TakesPointers() || !isAtRest) return;
    const auto at = content->ToLocal(event.pressPosition, event.pressHit.camera.Get());
    if (!at) return;
    const Rect all = content->Local();
    const float share = horizontal ? (at->x - all.x) / all.width : (all.Max().y - at->y) / all.height;
    const int slots = Geometry().slots;
    MoveTo(ActiveIndexToRawIndex(std::min(int(Clamp01(share) * float(slots)), slots - 1)), false);
}

void ScrollRectSnap::OnScroll(canvas::PointerEvent& event) {
    if (!TakesPointers()) return;
    movementFromScroll_ = scrolling_ = true;
    const SnapGeometry line = Geometry();
    const int lastWithFullView = std::max(line.slots - line.ViewportCapacity() - 1, 0);
    // with other anchors, items after lastWithFullView still move the list
    const bool leads = anchor == Anchor::Left || anchor == Anchor::Top;
    const int slot = GetActiveIndex(CalculateNextIndex(event.scroll.y < 0));
    TravelTo(ActiveIndexToRawIndex(leads ? std::min(slot, lastWithFullView) : slot));
}

// ---- Drags

bool ScrollRectSnap::TakesDrags(const canvas::PointerEvent& event) const {
    const bool isLocked = forceLockOnSmallContent && Geometry().Hidden() < 0;
    return event.button == canvas::PointerEvent::Button::Left && TakesPointers() && !isLocked;
}

void ScrollRectSnap::OnPotentialDrag(canvas::PointerEvent& event) {
    if (scrollEnabled) Scrolling::OnPotentialDrag(event);
}
void ScrollRectSnap::OnBeginDrag(canvas::PointerEvent& event) {
    if (!TakesDrags(event)) return;
    Scrolling::OnBeginDrag(event);
    SetAsDragged(true);
}
void ScrollRectSnap::OnDrag(canvas::PointerEvent& event) {
    if (!TakesDrags(event)) return;
    if (!dragging_) OnBeginDrag(event);
    Scrolling::OnDrag(event);
}

// A fling keeps its speed, and ends on the last item that it would reach.
void ScrollRectSnap::OnEndDrag(canvas::PointerEvent& event) {
    if (!dragging_ || event.button != canvas::PointerEvent::Button::Left) return;
    Scrolling::OnEndDrag(event);
    const SnapGeometry line = Geometry();
    if (line.Hidden() <= 0 || std::abs(Along(velocity) / line.content) <= kFling) return SetAsDragged(false);
    dragging_ = false;
    const Vec2 speed = velocity;
    const float now = Along(Position()),
                rest = now - Along(PredictStoppingPosition(*this) - content->Anchored()) / line.Hidden();
    TravelTo(ActiveIndexToRawIndex(line.NearestSlot(rest, GetActiveIndex(internalSelectionRaw_), now)));
    if (Along(speed) * Along(velocity) > 0) velocity = speed;
}

}  // namespace game
