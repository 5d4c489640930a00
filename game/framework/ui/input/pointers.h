#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "engine/core/maths.h"
#include "game/framework/ui/canvas_names.h"

// For tools that take pointers outside the interface, and must agree whose they are.
namespace VYRFramework {

// Names a mouse button or a finger.
class PointerDescription {
public:
    constexpr PointerDescription() = default;  // None
    constexpr PointerDescription(uint8_t id, bool touch) : m_id(id), m_state(touch ? kValid | kTouch : kValid) {}

    static const PointerDescription None, Touch0, Touch1, MouseLeft;

    // None for what is not from 0 to 255.
    static PointerDescription GetMouseButtonDescription(int button);
    static PointerDescription GetTouchPointerDescription(int finger);
    static PointerDescription FromPointerEvent(const canvas::PointerEvent*);

    constexpr bool IsValid() const { return m_state & kValid; }
    constexpr bool IsTouchPointer() const { return m_state & kTouch; }
    constexpr bool IsMousePointer() const { return m_state == kValid; }
    constexpr int PointerId() const { return m_id; }
    constexpr int GetHashCode() const { return m_id * 31 + m_state + 27869; }
    std::string ToString() const;

    constexpr auto operator<=>(const PointerDescription&) const = default;

private:
    static constexpr uint8_t kValid = 1, kTouch = 2;

    uint8_t m_id = 0, m_state = 0;
};
inline constexpr PointerDescription PointerDescription::None, PointerDescription::Touch0{0, true},
    PointerDescription::Touch1{1, true}, PointerDescription::MouseLeft{0, false};

namespace InputConsumption {

// The claim to a pointer's gesture. It ends with the token at the latest, so an owner that is destroyed keeps nothing.
class PointerToken {
public:
    PointerToken() = default;
    PointerToken(PointerToken&& other) noexcept : m_pointer(std::exchange(other.m_pointer, {})) {}
    PointerToken& operator=(PointerToken other) noexcept {
        std::swap(m_pointer, other.m_pointer);
        return *this;
    }
    ~PointerToken() { UnlockInput(); }

    static PointerToken Create(PointerDescription);  // not active, if somebody else came first

    bool IsActive() const { return m_pointer.IsValid(); }
    void UnlockInput();

private:
    PointerDescription m_pointer;
};

bool IsInputBeingConsumed(PointerDescription);
bool TryConsumeInputForPointer(PointerDescription, PointerToken& token);

}  // namespace InputConsumption

namespace InputUtility {

engine::Vec2 MouseDelta();                                              // zero without a mouse
std::optional<engine::Vec2> TryGetPointerPosition(PointerDescription);  // none: no mouse, or the finger is not down
bool IsPointerOverUI(PointerDescription);

}  // namespace InputUtility

// Counts the taps of a key or pointer that follow each other quickly.
class DoubleClickHelper {
public:
    static constexpr double TapThreshold = 0.5;  // seconds

    void NotifyDown();
    void NotifyUp();
    int TapCount() const { return m_tapCount; }

private:
    double m_downTime = 0;
    int m_tapCount = 0;
};

}  // namespace VYRFramework
