#include "game/framework/ui/lists/scroll_snap.h"

#include <algorithm>

#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/layout.h"

// A move never sets the content's position. It gives the content a speed, lets it glide, and catches it where it belongs.
using namespace engine;

namespace game {

static bool TakesRoom(const Transform* item) { return item->GetObject().ActiveSelf(); }

// ---- Items of the list

std::span<Transform* const> ScrollRectSnap::Items() const {
    return content ? content->GetTransform().Children() : std::span<Transform* const>();
}
canvas::RectTransform* ScrollRectSnap::GetItem(int index) const {
    if (Items().empty()) return nullptr;
    return Items()[std::size_t(std::clamp(index, 0, int(Items().size()) - 1))]->Get<canvas::RectTransform>();
}
SceneObject* ScrollRectSnap::GetInternalSelection() { return GetCurrentItem() ? &GetCurrentItem()->GetObject() : nullptr; }

int ScrollRectSnap::GetActiveIndex(int index) const {
    const int before = std::max(std::min(index, int(Items().size()) - 1), 0);
    return int(std::ranges::count_if(Items().first(std::size_t(before)), &TakesRoom));
}
int ScrollRectSnap::ActiveIndexToRawIndex(int slot) const {
    for (int index = 0; const Transform* item : Items()) {
        if (TakesRoom(item) && slot-- == 0) return index;
        index++;
    }
    return -1;
}
int ScrollRectSnap::CalculateNextIndex(bool forward) const {
    const int step = forward ? 1 : -1, count = int(Items().size());
    for (int index = std::min(internalSelectionRaw_, count) + step; index >= 0 && index < count; index += step)
        if (TakesRoom(Items()[std::size_t(index)])) return index;
    return internalSelectionRaw_;
}

void ScrollRectSnap::SetInternalSelectionRaw(int index) {
    if (index < 0) Log::Warning("ScrollRectSnap.internalSelectionRaw cannot be negative", this);
    oldInternalSelectionRaw_ = std::exchange(internalSelectionRaw_, std::max(index, 0));
}

// ---- Positions

SnapGeometry ScrollRectSnap::Geometry() const {
    if (!content || !viewport) return {};
    const Rect all = content->Local(), seen = viewport->Local();
    const int slots = int(std::ranges::count_if(Items(), &TakesRoom));
    return {.content = horizontal ? all.width : all.height,
            .view = horizontal ? seen.width : seen.height,
            .slots = slots,
            .isAcross = horizontal,
            .anchor = anchor,
            .lowest = constrained ? lowerLimit_ : 0,
            .highest = constrained ? std::min(upperLimit_, slots - 1) : slots - 1,
            .keepsToMiddle = !horizontal && !constrained && !movementFromScroll_};
}
int ScrollRectSnap::FindSelected() const {
    return ActiveIndexToRawIndex(Geometry().NearestSlot(Along(Position()), GetActiveIndex(internalSelectionRaw_)));
}
void ScrollRectSnap::SetAlong(float position) {
    SetPosition(horizontal ? Vec2{position, Position().y} : Vec2{Position().x, position});
}

void ScrollRectSnap::SetConstraintLimits(int lower, int upper) {
    if (upper < lower) throw ArgumentError("The upper limit lies below the lower one.", "upper");
    if (lower < 0) throw ArgumentError("A limit cannot be negative.", "lower");
    lowerLimit_ = lower, upperLimit_ = upper;
}

void ScrollRectSnap::CenterAndLock() {
    SetAlong(Interval() * 0.5f * float(Items().size()));
    autoSnapEnabled = scrollEnabled = false;
    scrollLocked = settled_ = true;
}

// ---- Moving to an item

void ScrollRectSnap::TravelTo(int index) {
    SetInternalSelectionRaw(index);
    if (!highlighted_.IsNull()) HighlightCurrent(true);
    settled_ = false;
    travelStart_ = Along(Position());
    if (scrollLocked) return;
    const SnapGeometry line = Geometry();
    const float way = (travelStart_ - line.PositionOf(GetActiveIndex(index))) * std::max(line.Hidden(), 0.f);
    velocity = (horizontal ? Vec2{way, 0} : Vec2{0, way}) / timeBetweenIntervals;
}

void ScrollRectSnap::MoveTo(int itemIndex, bool highlight, bool immediate) {
    if (Items().empty()) return;
    if (immediate) canvas::RebuildLayout(*content);
    TravelTo(std::clamp(itemIndex, 0, int(Items().size()) - 1));
    const bool wasRolled = std::exchange(scrolling_, false);
    if (highlight) HighlightCurrent(true);
    if (!wasRolled) onItemHighlighted.Raise(GetCurrentItem(), internalSelectionRaw_, oldInternalSelectionRaw_);
    if (!immediate) return;
    SetInternalSelectionRaw(internalSelectionRaw_);
    if (!scrollLocked) SetAlong(Geometry().PositionOf(GetActiveIndex(internalSelectionRaw_)));
    settled_ = true;
    RaiseFocus();
}

bool ScrollRectSnap::CanMove(canvas::Direction direction) const {
    const bool forward = direction == canvas::Direction::Right || direction == canvas::Direction::Down;
    const bool isAlong = (horizontal && IsHorizontal(direction)) || (vertical && IsVertical(direction));
    return isAlong && CalculateNextIndex(forward) != internalSelectionRaw_;
}
void ScrollRectSnap::MoveInDirection(canvas::Direction direction, bool highlight, bool immediate) {
    const bool forward = direction == canvas::Direction::Right || direction == canvas::Direction::Down;
    if (CanMove(direction)) MoveTo(CalculateNextIndex(forward), highlight, immediate);
}

void ScrollRectSnap::SetAsDragged(bool dragged) {
    dragging_ = dragged;
    if (dragged) settled_ = false, movementFromScroll_ = true;
    else if (!Items().empty()) TravelTo(FindSelected());
}

// ---- Coming to rest

void ScrollRectSnap::OnStart() {
    started_ = true;
    currentHoverSelection_ = FindSelected();
}
void ScrollRectSnap::OnEnable() {
    ToggleableSelectable::OnEnable();
    if (started_) currentHoverSelection_ = FindSelected();
}

void ScrollRectSnap::OnLateUpdate() {
    const auto* shown = Get<canvas::Canvas>(Where::Above);
    if (!shown || !shown->Enabled()) return;
    StepScrolling();
    const SnapGeometry line = Geometry();
    if (!autoSnapEnabled || line.slots == 0 || line.Hidden() <= 0 || !KeepSelectionValid()) return;

    const float target = line.PositionOf(GetActiveIndex(internalSelectionRaw_));
    if (!dragging_ && !settled_ && !mouseDown_ && HasArrived(line, target)) {
        const bool isFarOff = std::abs(Along(Position()) - target) > line.Interval() && !scrollLocked;
        if (isFarOff) return TravelTo(FindSelected());  // something has stopped the list between two items
        Settle(target);
    }
    if (!settled_) CheckHoverState();
    Confine(line);
}

// False: no item can be selected.
bool ScrollRectSnap::KeepSelectionValid() {
    if (internalSelectionRaw_ >= int(Items().size())) TravelTo(int(Items().size()) - 1);
    if (TakesRoom(Items()[std::size_t(internalSelectionRaw_)])) return true;
    const int after = CalculateNextIndex(true), next = after != internalSelectionRaw_ ? after : CalculateNextIndex(false);
    if (next == internalSelectionRaw_) return false;
    TravelTo(next);
    return true;
}

bool ScrollRectSnap::HasArrived(const SnapGeometry& line, float target) const {
    const float now = Along(Position());
    const bool hasPassed = (now - target) * (travelStart_ - target) <= 0;
    return hasPassed || std::abs(Along(velocity) / line.content) <= line.Interval() / 2 || now < 0 || now > 1;
}

void ScrollRectSnap::Settle(float target) {
    settled_ = true;
    velocity = {};
    if (!scrollLocked) SetAlong(target);
    if (IsFocusSelectionDirty()) RaiseFocus();
    CheckHoverState();
}
void ScrollRectSnap::RaiseFocus() {
    onItemFocus.Raise(GetCurrentItem(), internalSelectionRaw_, std::exchange(oldFocusSelection_, internalSelectionRaw_));
}
void ScrollRectSnap::CheckHoverState() {
    const int now = FindSelected(), before = std::exchange(currentHoverSelection_, now);
    if (now != before) onItemHover.Raise(GetItem(now), now, before);
}

void ScrollRectSnap::Confine(const SnapGeometry& line) {
    if (!constrained && movement != Movement::Clamped) return;
    const float first = line.PositionOf(line.lowest), last = line.PositionOf(line.highest), now = Along(Position());
    const float within = std::clamp(now, std::min(first, last), std::max(first, last));
    if (std::abs(within - now) * line.Hidden() > 0.01f) SetAlong(within);
}

void ScrollRectSnap::Describe(Type<ScrollRectSnap>& t) {
    t.Name("VYRFramework.ScrollRectSnap").Base<ToggleableSelectable>().Base<Scrolling>();
    t.Field("anchor", &ScrollRectSnap::anchor);
    t.Field("clickToSelect", &ScrollRectSnap::clickToSelect);
    t.Field("scrollLocked", &ScrollRectSnap::scrollLocked);
    t.Field("constrained", &ScrollRectSnap::constrained);
    t.Field("flexibleAnchor", &ScrollRectSnap::flexibleAnchor);
    t.Field("autoSnapEnabled", &ScrollRectSnap::autoSnapEnabled);
    t.Field("scrollEnabled", &ScrollRectSnap::scrollEnabled);
    t.Field("timeBetweenIntervals", &ScrollRectSnap::timeBetweenIntervals);
    t.Field("lowerLimit", &ScrollRectSnap::lowerLimit_);
    t.Field("upperLimit", &ScrollRectSnap::upperLimit_);
    t.Field("ForceLockOnSmallContent", &ScrollRectSnap::forceLockOnSmallContent);
    t.Method("MoveLeft", &ScrollRectSnap::MoveLeft).Takes({{"highlight", false}});
    t.Method("MoveRight", &ScrollRectSnap::MoveRight).Takes({{"highlight", false}});
    t.Method("MoveUp", &ScrollRectSnap::MoveUp).Takes({{"highlight", false}});
    t.Method("MoveDown", &ScrollRectSnap::MoveDown).Takes({{"highlight", false}});
}

}  // namespace game
