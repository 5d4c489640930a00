#include "game/framework/ui/lists/virtual_selectables.h"

#include <algorithm>

#include "engine/types/type.h"
#include "game/framework/scene/controls.h"
#include "game/framework/ui/input/navigation_input_module.h"

using namespace engine;

namespace game {

template <class H>
static void Forward(canvas::Button* button, void (H::*call)(canvas::PointerEvent&), canvas::PointerEvent& event) {
    if (!button) return;
    // only a pad's click is moved onto the button; a real pointer keeps its place
    if (AsVirtual(event)) SelectionHighlightUtility::PlaceOn(event, *button);
    (button->*call)(event);
}

// ---- Members of the group

void VirtualSelectableGroup::OnAwake() {
    Selectable::OnAwake();
    if (buttons_.empty())
        for (canvas::Button* button : GetAll<canvas::Button>(Where::Below)) buttons_.push_back(button);
    const auto found = std::ranges::find(buttons_, defaultButton_);
    index_ = oldIndex_ = found == buttons_.end() ? 0 : int(found - buttons_.begin());
    Listen();
}
void VirtualSelectableGroup::SetMembers(Buttons members, canvas::Button* first) {
    buttons_ = std::move(members);
    index_ = oldIndex_ = 0;
    Listen();
    SetDefaultButton(first);
}
void VirtualSelectableGroup::Listen() {
    clicks_.clear();
    for (int at = 0; at < int(buttons_.size()); at++)
        if (Member(at))
            clicks_.push_back(Member(at)->clicked.Add([this, at] {
                if (Member(at) != Current()) SetIndex(at);
            }));
}
void VirtualSelectableGroup::SetDefaultButton(canvas::Button* button) {
    const auto found = std::ranges::find(buttons_, Ref(button));
    if (found == buttons_.end())
        throw ArgumentError("You are trying to set a default button that is not part of the selectable group!");
    index_ = int(found - buttons_.begin());
    defaultButton_ = button;
}

canvas::Button* VirtualSelectableGroup::Member(int at) const {
    return at >= 0 && at < int(buttons_.size()) ? buttons_[std::size_t(at)].Get() : nullptr;
}
bool VirtualSelectableGroup::IsUsable(int at) const { return Member(at) && IsEnabledActiveAndInteractable(*Member(at)); }
void VirtualSelectableGroup::Highlight(int at, bool highlighted) const {
    if (Member(at)) SelectionHighlightUtility::Highlight(&Member(at)->GetObject(), highlighted);
}

void VirtualSelectableGroup::SetIndex(int at) {
    oldIndex_ = std::exchange(index_, at);
    if (oldIndex_ != index_) Highlight(oldIndex_, false);
}
void VirtualSelectableGroup::GoTo(int at) {
    SetIndex(at);
    Highlight(index_, true);
}

// ---- The ring of buttons

void VirtualSelectableGroup::FindNextElement(ActionableType action) {
    const int count = int(buttons_.size()), step = action == previousAction ? count - 1 : action == nextAction ? 1 : 0;
    for (int tried = 1; step != 0 && tried < count; tried++)
        if (const int at = (index_ + step * tried) % count; IsUsable(at)) return GoTo(at);
    GoTo(index_);
}

void VirtualSelectableGroup::OnMove(canvas::MoveEvent& event) {
    if (enableNavigationEvents && IsHorizontal(event.direction))
        FindNextElement(event.direction == canvas::Direction::Left ? previousAction : nextAction);
    Selectable::OnMove(event);
}
void VirtualSelectableGroup::OnSelect(canvas::EventData& data) {
    Selectable::OnSelect(data);
    Highlight(index_, true);
}
void VirtualSelectableGroup::OnDeselect(canvas::EventData& data) {
    Selectable::OnDeselect(data);
    Highlight(index_, false);
}
void VirtualSelectableGroup::OnSubmit(canvas::EventData&) {
    VirtualPointerEvent click(clickAction == ActionableType::None ? ActionableType::Confirm : clickAction);
    OnPointerClick(click);
}

void VirtualSelectableGroup::OnPointerEnter(canvas::PointerEvent& event) {
    if (const VirtualPointerEvent* pad = AsVirtual(event)) FindNextElement(pad->Type());
    else Highlight(index_, true);
}
void VirtualSelectableGroup::OnPointerExit(canvas::PointerEvent& event) {
    Highlight(index_, CurrentState() == State::Selected);
    Selectable::OnPointerExit(event);
}

canvas::Button* VirtualSelectableGroup::ButtonFor(const canvas::PointerEvent&) const { return Current(); }
void VirtualSelectableGroup::OnPointerDown(canvas::PointerEvent& event) {
    Forward(ButtonFor(event), &PointerDownHandler::OnPointerDown, event);
}
void VirtualSelectableGroup::OnPointerUp(canvas::PointerEvent& event) {
    Forward(ButtonFor(event), &PointerUpHandler::OnPointerUp, event);
}
void VirtualSelectableGroup::OnPointerClick(canvas::PointerEvent& event) {
    const VirtualPointerEvent* pad = AsVirtual(event);
    if (!pad || !IsUsable(index_) || (clickAction != ActionableType::None && clickAction != pad->Type())) return;
    Forward(Current(), &PointerClickHandler::OnPointerClick, event);
    LogSelection("Click");
}

// ---- The grid of buttons

void VirtualSelectableGrid::SetMembers(Buttons members, canvas::Button* first, int cellsInRow) {
    VirtualSelectableGroup::SetMembers(std::move(members), first);
    numRows = cellsInRow;
}
Vec3 VirtualSelectableGrid::PlaceOf(int cell) const {
    return Member(cell) ? Member(cell)->GetTransform().Position() : Vec3();
}

void VirtualSelectableGrid::Choose(int cell) {
    GoTo(cell);
    if (index_ != oldIndex_) onSelectionChanged.Raise(Current());
}

void VirtualSelectableGrid::FindNextElement(ActionableType action) {
    const Vec2 way = action == previousAction ? Vec2{-1, 0}
                     : action == nextAction   ? Vec2{1, 0}
                     : action == upAction     ? Vec2{0, 1}
                     : action == downAction   ? Vec2{0, -1}
                                              : Vec2();
    if (way == Vec2() || !Current()) return;
    Choose(preferClosest ? FindNextGridCell(way)
           : way.x != 0  ? FindCellHorizontal(int(way.x))
                         : FindCellVertical(-int(way.y)));
}

// If two are equally near, the one that is nearer to where the last move came from wins, so that a move back leads back.
int VirtualSelectableGrid::FindNextGridCell(Vec2 direction) const {
    // kAhead is above 0, or rounding could make a cell beside this one count as ahead
    constexpr float kAsNear = 0.1f, kAhead = 0.001f;
    int best = index_;
    float least = kInfinity;
    for (int cell = 0; cell < int(buttons_.size()); cell++) {
        const Vec3 offset = PlaceOf(cell) - PlaceOf(index_);
        if (!IsUsable(cell) || Dot(Normalise(offset), Vec3{direction.x, direction.y, 0}) <= kAhead) continue;
        const float distance = Length(offset);
        const bool wins = std::abs(distance - least) <= kAsNear
                              ? Distance(PlaceOf(cell), PlaceOf(oldIndex_)) < Distance(PlaceOf(best), PlaceOf(oldIndex_))
                              : distance < least;
        if (wins) best = cell, least = distance;
    }
    return best;
}

int VirtualSelectableGrid::FindCellHorizontal(int step) const {
    const int first = index_ / numRows * numRows, last = std::min(first + numRows, int(buttons_.size())) - 1;
    int cell = index_ + step;
    while (cell > first && cell < last && Member(cell) == Current()) cell += step;
    return std::clamp(cell, first, last);
}
int VirtualSelectableGrid::FindCellVertical(int step) const {
    int cell = index_ + step * numRows;
    while (Member(cell) == Current()) cell += step * numRows;
    return Member(cell) ? cell : index_;
}

void VirtualSelectableGrid::SetNewColumnIndex(int run) {
    if (numRows < 1 || run == index_ / numRows) return;
    int best = -1;
    const auto away = [this](int cell) { return Distance(PlaceOf(cell), PlaceOf(index_)); };
    for (int cell = run * numRows; cell < (run + 1) * numRows; cell++)
        if (Member(cell) && (best < 0 || away(cell) < away(best))) best = cell;
    if (best >= 0) Choose(best);
}

void VirtualSelectableGrid::OnMove(canvas::MoveEvent& event) {
    // In the order of canvas::Direction
    const ActionableType actions[] = {previousAction, upAction, nextAction, downAction};
    if (enableNavigationEvents && event.direction != canvas::Direction::None) FindNextElement(actions[int(event.direction)]);
}
void VirtualSelectableGrid::OnPointerEnter(canvas::PointerEvent& event) {
    if (AsVirtual(event)) VirtualSelectableGroup::OnPointerEnter(event);
}
void VirtualSelectableGrid::OnPointerExit(canvas::PointerEvent& event) {
    if (!AsVirtual(event)) VirtualSelectableGroup::OnPointerExit(event);
}

// ---- The keyboard

canvas::Button* VirtualSelectableKeyboardGrid::SpecialFor(const canvas::PointerEvent& event) const {
    const VirtualPointerEvent* pad = AsVirtual(event);
    switch (pad ? pad->Type() : ActionableType::None) {
        case BACKSPACE: return backspaceButton.Get();
        case CAPSLOCK: return capsLockButton.Get();
        case SYMBOLS: return symbolsButton.Get();
        case ENTER: return enterButton.Get();
        case CARATLEFT: return caratLeftButton.Get();
        case CARATRIGHT: return caratRightButton.Get();
        default: return nullptr;
    }
}
canvas::Button* VirtualSelectableKeyboardGrid::ButtonFor(const canvas::PointerEvent& event) const {
    return SpecialFor(event) ? SpecialFor(event) : Current();
}

void VirtualSelectableKeyboardGrid::OnPointerEnter(canvas::PointerEvent& event) {
    if (ButtonFor(event) != Current()) Forward(ButtonFor(event), &PointerEnterHandler::OnPointerEnter, event);
    else VirtualSelectableGrid::OnPointerEnter(event);
}
void VirtualSelectableKeyboardGrid::OnPointerExit(canvas::PointerEvent& event) {
    if (ButtonFor(event) != Current()) Forward(ButtonFor(event), &PointerExitHandler::OnPointerExit, event);
    else VirtualSelectableGrid::OnPointerExit(event);
}

void VirtualSelectableKeyboardGrid::OnPointerClick(canvas::PointerEvent& event) {
    canvas::Button* special = SpecialFor(event);
    if (!special) return VirtualSelectableGrid::OnPointerClick(event);
    if (!IsEnabledActiveAndInteractable(*special)) return;
    const std::pair before(index_, oldIndex_);  // restored below, since a member that is clicked becomes the current one
    Forward(special, &PointerClickHandler::OnPointerClick, event);
    LogSelection("Click");
    std::tie(index_, oldIndex_) = before;
    Highlight(index_, true);
}
void VirtualSelectableKeyboardGrid::OnCancel(canvas::EventData&) {
    VirtualPointerEvent click(BACKSPACE);
    if (backspaceButton) OnPointerClick(click);
}

// ---- Names in scenes and templates

void VirtualSelectableGroup::Describe(Type<VirtualSelectableGroup>& t) {
    t.Name("VYRFramework.VirtualSelectableGroup").Base<Selectable>();
    t.Field("enableNavigationEvents", &VirtualSelectableGroup::enableNavigationEvents);
    t.Field("buttons", &VirtualSelectableGroup::buttons_);  // if there are none, all buttons below this object
    t.Field("defaultButton", &VirtualSelectableGroup::defaultButton_);
    t.Field("previousAction", &VirtualSelectableGroup::previousAction);
    t.Field("nextAction", &VirtualSelectableGroup::nextAction);
    t.Field("clickAction", &VirtualSelectableGroup::clickAction);
}
void VirtualSelectableGrid::Describe(Type<VirtualSelectableGrid>& t) {
    t.Name("VYRFramework.VirtualSelectableGrid").Base<VirtualSelectableGroup>();
    t.Field("upAction", &VirtualSelectableGrid::upAction);
    t.Field("downAction", &VirtualSelectableGrid::downAction);
    t.Field("numRows", &VirtualSelectableGrid::numRows);
    t.Field("preferClosest", &VirtualSelectableGrid::preferClosest);
}
void VirtualSelectableKeyboardGrid::Describe(Type<VirtualSelectableKeyboardGrid>& t) {
    using Grid = VirtualSelectableKeyboardGrid;
    t.Name("VYRFramework.VirtualSelectableKeyboardGrid").Base<VirtualSelectableGrid>();
    t.Field("BackspaceButton", &Grid::backspaceButton);
    t.Field("EnterButton", &Grid::enterButton);
    t.Field("CapsLockButton", &Grid::capsLockButton);
    t.Field("SymbolsButton", &Grid::symbolsButton);
    t.Field("CaratLeftButton", &Grid::caratLeftButton);
    t.Field("CaratRightButton", &Grid::caratRightButton);
}

}  // namespace game
