#include "game/framework/ui/input/binding_sources.h"

#include <algorithm>

#include "engine/core/error.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "game/framework/ui/input/pointers.h"

using namespace engine;

namespace game {

// ---- Movements

float MouseMovementBindingSource::Value(const Pad*) {
    if (lastFrame_ >= Time::Frame()) return delta_;
    const bool isFirst = std::exchange(lastFrame_, Time::Frame()) < 0;
    const Vec2 now = Input::MousePosition(), moved = now - std::exchange(lastMousePos_, now);
    const float along[] = {0, -moved.x, moved.x, -moved.y, moved.y};  // in the order of the enumeration
    return delta_ = isFirst ? 0 : std::max(along[int(control_)], 0.f);
}
bool MouseMovementBindingSource::Equals(const BindingSource& other) const {
    const auto* same = dynamic_cast<const MouseMovementBindingSource*>(&other);
    return same && same->control_ == control_;
}
SourceKind MouseMovementBindingSource::Kind() const {
    return {.device = SourceKind::Mouse, .type = SourceKind::MouseControl};
}

float ScreenScaledMouseMovementBindingSource::Value(const Pad* pad) {
    const bool isVertical = control_ >= Direction::NegativeY;
    return MouseMovementBindingSource::Value(pad) / float(isVertical ? Screen::Height() : Screen::Width());
}

// ---- Presses beside the interface

bool IsButtonValue(MouseControl control) {
    using enum MouseControl;
    return (control >= LeftButton && control <= MiddleButton) || (control >= Button4 && control <= Button9);
}

bool VoidSpacePointerBindingSource::State(const Pad* pad) {
    if (std::exchange(updateFrame_, Time::Frame()) != Time::Frame()) {
        const bool wasPressed = std::exchange(currentPressState_, IsInputActive(pad));
        const bool isOver = currentPressState_ && CheckOverGUI();
        if (!wasPressed) downOnGui_ = isOver;
        active_ = !(isOver && queryMode_ != QueryMode::OnDown) && !(downOnGui_ && queryMode_ != QueryMode::PerFrame);
    }
    return currentPressState_ && active_;
}

VoidSpaceMouseButtonBindingSource::VoidSpaceMouseButtonBindingSource(MouseControl mouseButton, QueryMode mode)
    : VoidSpacePointerBindingSource(mode), mouseSource_(mouseButton) {
    if (!IsButtonValue(mouseButton)) throw ArgumentError("Value must represent a mouse button.", "mouseButton");
}
bool VoidSpaceMouseButtonBindingSource::CheckOverGUI() const {
    return InputUtility::IsPointerOverUI(PointerDescription::MouseLeft);
}
bool VoidSpaceMouseButtonBindingSource::Equals(const BindingSource& other) const {
    const auto* same = dynamic_cast<const VoidSpaceMouseButtonBindingSource*>(&other);
    return same && same->mouseSource_.Equals(mouseSource_);
}

// ---- Sources that combine others

InverseBindingSource::InverseBindingSource(SourcePtr source) : source_(std::move(source)) {
    if (!source_) throw NullArgument("source");
}
bool InverseBindingSource::Equals(const BindingSource& other) const {
    const auto* same = dynamic_cast<const InverseBindingSource*>(&other);
    return same && same->source_->Equals(*source_);
}

MultiButtonBindingSource::MultiButtonBindingSource(SourcePtr source1, SourcePtr source2) {
    if (!source1 || !source2) throw NullArgument(source1 ? "source2" : "source1");
    sources_.push_back(std::move(source1));
    sources_.push_back(std::move(source2));
}
MultiButtonBindingSource::MultiButtonBindingSource(std::vector<SourcePtr> sources) : sources_(std::move(sources)) {
    if (sources_.empty()) throw ArgumentError("Length must be greater than zero.", "sources");
    if (std::ranges::any_of(sources_, std::logical_not()))
        throw ArgumentError("Array contains one or more null elements.", "sources");
}
bool MultiButtonBindingSource::State(const Pad* pad) {
    bool all = true;
    for (const SourcePtr& source : sources_) all &= source->State(pad);  // each is asked: some follow a press from its start
    return all;
}
bool MultiButtonBindingSource::Equals(const BindingSource& other) const {
    const auto* same = dynamic_cast<const MultiButtonBindingSource*>(&other);
    return same && std::ranges::equal(sources_, same->sources_, [](auto& a, auto& b) { return a->Equals(*b); });
}

}  // namespace game
