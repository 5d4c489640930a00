#include "game/framework/ui/input/pointers.h"

#include <fmt/format.h>

#include <set>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/ui/canvas/pointer_event.h"
#include "engine/ui/event_system.h"

using namespace engine;

namespace game {

static PointerDescription Named(int id, bool touch) {
    return id >= 0 && id <= 255 ? PointerDescription(uint8_t(id), touch) : PointerDescription::None;
}
PointerDescription PointerDescription::GetMouseButtonDescription(int button) { return Named(button, false); }
PointerDescription PointerDescription::GetTouchPointerDescription(int finger) { return Named(finger, true); }
PointerDescription PointerDescription::FromPointerEvent(const canvas::PointerEvent* event) {
    if (!event) return None;
    return event->pointer < 0 ? Named(-1 - event->pointer, false) : Named(event->pointer, true);
}
std::string PointerDescription::ToString() const {
    if (!IsValid()) return "Invalid PointerDescription";
    return fmt::format("PointerDescription {{ PointerId={} | Type={} }}", PointerId(), IsTouchPointer() ? "touch" : "mouse");
}

// ---- Claims

static std::set<PointerDescription>& Claimed() {
    static auto& _pointerTokens = *new std::set<PointerDescription>;  // never destroyed, since static tokens may end later
    return _pointerTokens;
}

InputConsumption::PointerToken InputConsumption::PointerToken::Create(PointerDescription pointer) {
    PointerToken token;
    if (pointer.IsValid() && Claimed().insert(pointer).second) token.pointer_ = pointer;
    return token;
}
void InputConsumption::PointerToken::UnlockInput() {
    if (IsActive()) Claimed().erase(std::exchange(pointer_, {}));
}
bool InputConsumption::IsInputBeingConsumed(PointerDescription pointer) { return Claimed().contains(pointer); }
bool InputConsumption::TryConsumeInputForPointer(PointerDescription pointer, PointerToken& token) {
    PointerToken claim = PointerToken::Create(pointer);
    if (!claim.IsActive()) return false;  // `token` keeps what it holds, which may be this very claim
    token = std::move(claim);
    return true;
}

// ---- Where pointers are

Vec2 InputUtility::MouseDelta() { return Input::MousePresent() ? Input::MouseDelta() : Vec2(); }

std::optional<Vec2> InputUtility::TryGetPointerPosition(PointerDescription pointer) {
    if (pointer.IsMousePointer() && Input::MousePresent()) return Input::MousePosition();
    const Touch* finger = pointer.IsTouchPointer() ? Input::FindTouch(pointer.PointerId()) : nullptr;
    return finger ? std::optional(finger->position) : std::nullopt;
}
bool InputUtility::IsPointerOverUI(PointerDescription pointer) {
    const std::optional<Vec2> position = TryGetPointerPosition(pointer);
    return position && ui::EventSystem::IsOverAny(*position);
}

void DoubleClickHelper::NotifyDown() {
    if (Time::Unscaled() - downTime_ > TapThreshold) tapCount_ = 0;
    downTime_ = Time::Unscaled();
}
void DoubleClickHelper::NotifyUp() { tapCount_ = Time::Unscaled() - downTime_ <= 2 * TapThreshold ? tapCount_ + 1 : 1; }

}  // namespace game
