#include "game/driving/hud/start_lights.h"

#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/picture.h"
#include "engine/ui/sprite/placement.h"

using namespace engine;

namespace game {
namespace {

constexpr double kUntilReady = 1.5, kBetween = 0.5;  // seconds

}  // namespace

void UILightSimple::OnAwake() {
    Menu::OnAwake();
    placement_ = Get<ui::sprite::Placement>();
    showPosition_ = placement_->offset;
    PutOut();
    Park();
}
void UILightSimple::OnDestroy() {
    Menu::OnDestroy();
    onLightChanged_ = nullptr;
}

// ---- Where the lights are

void UILightSimple::Park() {
    hidePosition_ = showPosition_ - Vec3{3 * background->Size().x * ui::sprite::kPixels, 0, 0};
    placement_->offset = hidePosition_;
    placement_->Apply();
}
void UILightSimple::PlaceOverLeftButtons() {
    showPosition_.x = 4.5f;
    showPosition_.y = -22;
}

void UILightSimple::Show(float delay, float duration) {
    StopRoutines();  // stops earlier routines that would hide the lights or start them too early
    lightStarted_ = false;
    PutOut();
    SetVisibility(true);
    placement_->offset = showPosition_;
    placement_->Apply();
    StartRoutine(BeginAfter(delay + duration));
}
void UILightSimple::Hide(float delay, float) {
    if (ActiveAndEnabled()) StartRoutine(HideAfter(delay));
}
Task<> UILightSimple::HideAfter(float seconds) {
    if (seconds > 0) co_await GameSeconds(seconds);
    Park();
    SetVisibility(false);
}
void UILightSimple::Reset() {
    onLightChanged_ = nullptr;
    lightStarted_ = false;
    Hide(0, 0);
}
void UILightSimple::Stop() {
    StopRoutines();
    SetVisibility(false);
}

// ---- What the lights show

void UILightSimple::AddLightChangedDelegate(OnLightChanged handler) { onLightChanged_ = std::move(handler); }

void UILightSimple::PutOut() {
    for (const Lamps& lamps : {rightLights, leftLights})
        for (const auto& lamp : lamps) lamp->Hide(true);
}
void UILightSimple::Set(Lights now) {
    lights_ = now;
    lightChange_ = Time::Now();
    if (const OnLightChanged handler = onLightChanged_) handler(now);  // a copy, because it may take itself away
}

Task<> UILightSimple::BeginAfter(float seconds) {
    co_await GameSeconds(seconds);
    lightStarted_ = true;
    Set(Lights::None);
}
void UILightSimple::OnUpdate() {
    if (!lightStarted_ || !Time::Reached(lightChange_ + (lights_ == Lights::None ? kUntilReady : kBetween))) return;
    switch (lights_) {
        case Lights::None: return Next(Lights::Ready);
        case Lights::Ready: return Next(Lights::Set);
        case Lights::Set: lightStarted_ = false; return Next(Lights::Go);
        case Lights::Go: return;
    }
}
void UILightSimple::Next(Lights now) {
    for (const Lamps& lamps : {rightLights, leftLights}) lamps[std::size_t(now)]->Hide(false);
    Set(now);
}

void UILightSimple::Describe(Type<UILightSimple>& t) {
    t.Name("UILightSimple").Base<Menu>();
    t.Field("background", &UILightSimple::background);
    t.Field("leftLights", &UILightSimple::leftLights);
    t.Field("rightLights", &UILightSimple::rightLights);
}

}  // namespace game
