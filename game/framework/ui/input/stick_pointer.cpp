#include "game/framework/ui/input/stick_pointer.h"

#include <algorithm>

#include "engine/core/loop.h"
#include "engine/core/turns.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/event_system.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/pad_hints.h"
#include "game/framework/ui/uxml_dialog.h"

using namespace engine;

namespace game {

static constexpr Key kFingers[] = {Key::PadA, Key::Enter, Key::Space};

StickPointer::StickPointer(doc::Ptr<doc::Element> cursor, doc::Ptr<doc::Element> first, Hands::Sticks sticks)
    : cursor_(std::move(cursor)),
      first_(std::move(first)),
      sticks_(sticks),
      beginFrame_(Loop::Add(Turns::kKeysOfStickPointer, [this] { BeginFrame(); })),
      finger_(Touchscreen::Add("Stick")) {
    Show(false);
    returnStops_ = cursor_->Parent()->On<doc::KeyDown>(
        [this](doc::KeyDown& event) {
            if (isShown_ && sticks_ == Hands::Sticks::All && event.key == Key::Enter)
                event.Stop();  // or the element that was clicked last would get this key, too
        },
        doc::Phase::Down);
}
StickPointer::~StickPointer() {
    if (cursor_->Parent()) cursor_->Parent()->Off(returnStops_);
    Press(false);
    Show(false);
    finger_->Remove();
}

void StickPointer::Show(bool shown) {
    isShown_ = shown;
    if (shown && first_) at_ = cursor_->OnPanel()->ToScreen(std::exchange(first_, nullptr)->World().Centre());
    cursor_->Class("hidden", !shown);
}

// A list of a canvas, whose choices the keys go through.
static bool IsChoosing() {
    const auto* const system = ui::EventSystem::Current();
    const SceneObject* const selected = system ? system->Selected() : nullptr;
    const auto* const list = selected ? selected->Get<ui::canvas::Dropdown>(Where::Above) : nullptr;
    return list && list->IsOpen();
}

// Whether the cursor gets the keys: not while a dialog lies above it, nor while a list is open that it has opened.
static bool HasKeys(const doc::Element& cursor) {
    const bool isListOpen = cursor.OnPanel() && cursor.Parent()->Find({}, "ui-dropdown--open");
    if (IsChoosing()) return false;
    if (!cursor.OnPanel() || isListOpen || ui::EventSystem::IsEditingText()) return false;
    const UXMLDialog* const top = UXMLDialog::TopModal();
    return top ? cursor.IsUnder(*top->Root()) : ScreenIsFree();
}

// At the screen's edge, most of the cursor still shows, or a player would lose it there.
static Vec2 InSight(const doc::Element& cursor, Vec2 at) {
    const float margin = cursor.World().width / 4 * cursor.OnPanel()->PixelsPerUnit();
    return {std::clamp(at.x, margin, float(Screen::Width() - 1) - margin),
            std::clamp(at.y, margin, float(Screen::Height() - 1) - margin)};
}

void StickPointer::BeginFrame() {
    if (!HasKeys(*cursor_)) return Press(false), Show(false);
    if (first_ && UsesPad()) Show(true);
    if (Input::MouseDelta() != Vec2()) Show(false);
    Vec2 way = Hands::AnyStick(sticks_);
    wasMoved_ &= way != Vec2();
    if (wasMoved_) way = {};
    Hands::TakeSticks(sticks_);
    const auto fingers = std::span(kFingers).first(sticks_ == Hands::Sticks::All ? std::size(kFingers) : 1);
    const bool holds = std::ranges::any_of(fingers, &Hands::Hold);
    for (const Key key : fingers) Input::Consume(key);
    if (way != Vec2()) {
        constexpr float kSlow = 0.2f, kFast = 0.9f, kGrows = 1.2f;  // screen heights a second, and how fast that grows
        Show(true);
        moved_ += Time::UnscaledDelta();
        const float speed = std::min(kSlow + kGrows * moved_, kFast) * float(Screen::Height());
        at_ += way * (speed * Time::UnscaledDelta());
        at_ = InSight(*cursor_, at_);
        if (isDown_) finger_->Queue({.position = at_});
    } else moved_ = 0;
    if (!isShown_ && holds) Show(true), wasHeld_ = true;  // the first press only shows where it is
    wasHeld_ &= holds;
    Press(holds && !wasHeld_);
    const Vec2 place = cursor_->OnPanel()->FromScreen(at_);
    cursor_->Inline().Left(place.x).Top(place.y);
}

void StickPointer::Press(bool down) {
    if (std::exchange(isDown_, down) == down) return;
    finger_->Queue({.position = at_, .phase = down ? TouchPhase::Began : TouchPhase::Ended});
}

}  // namespace game
