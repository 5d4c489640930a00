#include "game/framework/ui/input/binding_sources.h"

#include <algorithm>

#include "engine/core/error.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "game/framework/ui/input/pointers.h"

using namespace engine;

namespace VYRFramework {

// ---- Movements

float MouseMovementBindingSource::Value(const Pad*) {
    if (m_lastFrame >= Time::Frame()) return m_delta;
    const bool isFirst = std::exchange(m_lastFrame, Time::Frame()) < 0;
    const Vec2 now = Input::MousePosition(), moved = now - std::exchange(m_lastMousePos, now);
    const float along[] = {0, -moved.x, moved.x, -moved.y, moved.y};  // by the enumeration
    return m_delta = isFirst ? 0 : std::max(along[int(m_control)], 0.f);
}
bool MouseMovementBindingSource::Equals(const BindingSource& other) const {
    const auto* same = dynamic_cast<const MouseMovementBindingSource*>(&other);
    return same && same->m_control == m_control;
}
SourceKind MouseMovementBindingSource::Kind() const {
    return {.device = SourceKind::Mouse, .type = SourceKind::MouseControl};
}

float ScreenScaledMouseMovementBindingSource::Value(const Pad* pad) {
    const bool isVertical = m_control >= Direction::NegativeY;
    return MouseMovementBindingSource::Value(pad) / float(isVertical ? Screen::Height() : Screen::Width());
}

// ---- Presses beside the interface

bool IsButtonValue(MouseControl control) {
    using enum MouseControl;
    return (control >= LeftButton && control <= MiddleButton) || (control >= Button4 && control <= Button9);
}

bool VoidSpacePointerBindingSource::State(const Pad* pad) {
    if (std::exchange(m_updateFrame, Time::Frame()) != Time::Frame()) {
        const bool wasPressed = std::exchange(m_currentPressState, IsInputActive(pad));
        const bool isOver = m_currentPressState && CheckOverGUI();
        if (!wasPressed) m_downOnGui = isOver;
        m_active = !(isOver && m_queryMode != QueryMode::OnDown) && !(m_downOnGui && m_queryMode != QueryMode::PerFrame);
    }
    return m_currentPressState && m_active;
}

VoidSpaceMouseButtonBindingSource::VoidSpaceMouseButtonBindingSource(MouseControl mouseButton, QueryMode mode)
    : VoidSpacePointerBindingSource(mode), m_mouseSource(mouseButton) {
    if (!IsButtonValue(mouseButton)) throw ArgumentError("Value must represent a mouse button.", "mouseButton");
}
bool VoidSpaceMouseButtonBindingSource::CheckOverGUI() const {
    return InputUtility::IsPointerOverUI(PointerDescription::MouseLeft);
}
bool VoidSpaceMouseButtonBindingSource::Equals(const BindingSource& other) const {
    const auto* same = dynamic_cast<const VoidSpaceMouseButtonBindingSource*>(&other);
    return same && same->m_mouseSource.Equals(m_mouseSource);
}

// ---- Sources of sources

InverseBindingSource::InverseBindingSource(SourcePtr source) : m_source(std::move(source)) {
    if (!m_source) throw NullArgument("source");
}
bool InverseBindingSource::Equals(const BindingSource& other) const {
    const auto* same = dynamic_cast<const InverseBindingSource*>(&other);
    return same && same->m_source->Equals(*m_source);
}

MultiButtonBindingSource::MultiButtonBindingSource(SourcePtr source1, SourcePtr source2) {
    if (!source1 || !source2) throw NullArgument(source1 ? "source2" : "source1");
    m_sources.push_back(std::move(source1));
    m_sources.push_back(std::move(source2));
}
MultiButtonBindingSource::MultiButtonBindingSource(std::vector<SourcePtr> sources) : m_sources(std::move(sources)) {
    if (m_sources.empty()) throw ArgumentError("Length must be greater than zero.", "sources");
    if (std::ranges::any_of(m_sources, std::logical_not()))
        throw ArgumentError("Array contains one or more null elements.", "sources");
}
bool MultiButtonBindingSource::State(const Pad* pad) {
    bool all = true;
    for (const SourcePtr& source : m_sources)
        all &= source->State(pad);  // each is asked: some follow a press from its start
    return all;
}
bool MultiButtonBindingSource::Equals(const BindingSource& other) const {
    const auto* same = dynamic_cast<const MultiButtonBindingSource*>(&other);
    return same && std::ranges::equal(m_sources, same->m_sources, [](auto& a, auto& b) { return a->Equals(*b); });
}

}  // namespace VYRFramework
