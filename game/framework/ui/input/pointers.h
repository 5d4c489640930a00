#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "engine/core/maths.h"
#include "game/framework/ui/canvas_names.h"

// For tools that use pointers outside the interface, and must agree on which pointer belongs to whom.
namespace game {

// Names a mouse button or a finger.
class PointerDescription {
public:
    constexpr PointerDescription() = default;  // the same as None
    constexpr PointerDescription(uint8_t id, bool touch) : id_(id), state_(touch ? kValid | kTouch : kValid) {}

    static const PointerDescription None, Touch0, Touch1, MouseLeft;

    // `button`: 0 to 255; for any other number, the result is None.
    static PointerDescription GetMouseButtonDescription(int button);
    static PointerDescription GetTouchPointerDescription(int finger);
    static PointerDescription FromPointerEvent(const canvas::PointerEvent*);

    constexpr bool IsValid() const { return state_ & kValid; }
    constexpr bool IsTouchPointer() const { return state_ & kTouch; }
    constexpr bool IsMousePointer() const { return state_ == kValid; }
    constexpr int PointerId() const { return id_; }
    constexpr int GetHashCode() const { return id_ * 31 + state_ + 27869; }
    std::string ToString() const;

    constexpr auto operator<=>(const PointerDescription&) const = default;

private:
    static constexpr uint8_t kValid = 1, kTouch = 2;

    uint8_t id_ = 0, state_ = 0;
};
inline constexpr PointerDescription PointerDescription::None, PointerDescription::Touch0{0, true},
    PointerDescription::Touch1{1, true}, PointerDescription::MouseLeft{0, false};

namespace InputConsumption {

// The claim to a pointer's gesture. It ends with the token at the latest, so an owner that is destroyed keeps nothing.
class PointerToken {
public:
    PointerToken() = default;
    PointerToken(PointerToken&& other) noexcept : pointer_(std::exchange(other.pointer_, {})) {}
    PointerToken& operator=(PointerToken other) noexcept {
        std::swap(pointer_, other.pointer_);
        return *this;
    }
    ~PointerToken() { UnlockInput(); }

    static PointerToken Create(PointerDescription);  // inactive if somebody else has locked the input already

    bool IsActive() const { return pointer_.IsValid(); }
    void UnlockInput();

private:
    PointerDescription pointer_;
};

bool IsInputBeingConsumed(PointerDescription);
bool TryConsumeInputForPointer(PointerDescription, PointerToken& token);

}  // namespace InputConsumption

namespace InputUtility {

engine::Vec2 MouseDelta();                                              // zero without a mouse
std::optional<engine::Vec2> TryGetPointerPosition(PointerDescription);  // none: no mouse, or the finger is not down
bool IsPointerOverUI(PointerDescription);

}  // namespace InputUtility

// Counts quick taps of a key or pointer.
class DoubleClickHelper {
public:
    static constexpr double TapThreshold = 0.5;  // seconds

    void NotifyDown();
    void NotifyUp();
    int TapCount() const { return tapCount_; }

private:
    double downTime_ = 0;
    int tapCount_ = 0;
};

}  // namespace game
