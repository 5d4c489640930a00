#include "game/driving/hud/countdown.h"

#include <string>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/label.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

void UICountDown::Create(float TimeCount, Across across, std::function<void()> OnComplete, Down down, bool showImmediate) {
    auto& countdown = Assets::Instantiate<UICountDown>("UI/ui_countdown");
    instance = &countdown;
    countdown.spa = countdown.Get<ui::sprite::Label>();
    auto* placement = countdown.Get<ui::sprite::Placement>();
    placement->across = across;
    placement->down = down;
    ui::TextStyle style = countdown.spa->Style();
    if (across == Across::Left) style.align = ui::Align::Left | ui::Align::Middle;
    if (down == Down::Bottom) {
        style.align = ui::Align::Left | ui::Align::Bottom;
        placement->offset.y += 10;
    }
    countdown.spa->SetStyle(style);
    countdown.timeCount = TimeCount;
    countdown.startTime = Time::Now();
    countdown.OnComplete = std::move(OnComplete);
    countdown.GetObject().SetActive(showImmediate);
}

void UICountDown::ChangeVisibility(bool visible) {
    if (instance) instance->SetVisibility(visible);
}
void UICountDown::CancelTimer() {
    if (instance) instance->startTime = instance->timeCount = 0;
}
void UICountDown::DestroyTimer() {
    if (instance) Destroy(&instance->GetObject());
}

float UICountDown::GetTimeLeft() const { return float(startTime + timeCount - Time::Now()); }

void UICountDown::OnUpdate() {
    if (GameModeMachine::Instance() && GameModeMachine::Loading) Destroy(&GetObject());
    if (GetTimeLeft() >= 0) return spa->Set(std::to_string(RoundToInt(GetTimeLeft())));
    if (OnComplete) OnComplete();
    Destroy(&GetObject());
}

void UICountDown::Describe(Type<UICountDown>& t) { t.Name("UICountDown").Base<Menu>(); }

}  // namespace game
