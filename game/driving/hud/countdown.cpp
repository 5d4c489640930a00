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
    instance_ = &countdown;
    countdown.spa_ = countdown.Get<ui::sprite::Label>();
    auto* placement = countdown.Get<ui::sprite::Placement>();
    placement->across = across;
    placement->down = down;
    ui::TextStyle style = countdown.spa_->Style();
    if (across == Across::Left) style.align = ui::Align::Left | ui::Align::Middle;
    if (down == Down::Bottom) {
        style.align = ui::Align::Left | ui::Align::Bottom;
        placement->offset.y += 10;
    }
    countdown.spa_->SetStyle(style);
    countdown.timeCount_ = TimeCount;
    countdown.startTime_ = Time::Now();
    countdown.onComplete_ = std::move(OnComplete);
    countdown.GetObject().SetActive(showImmediate);
}

void UICountDown::ChangeVisibility(bool visible) {
    if (instance_) instance_->SetVisibility(visible);
}
void UICountDown::CancelTimer() {
    if (instance_) instance_->startTime_ = instance_->timeCount_ = 0;
}
void UICountDown::DestroyTimer() {
    if (instance_) Destroy(&instance_->GetObject());
}

float UICountDown::GetTimeLeft() const { return float(startTime_ + timeCount_ - Time::Now()); }

void UICountDown::OnUpdate() {
    if (GameModeMachine::Instance() && GameModeMachine::loading) Destroy(&GetObject());
    if (GetTimeLeft() >= 0) return spa_->Set(std::to_string(RoundToInt(GetTimeLeft())));
    if (onComplete_) onComplete_();
    Destroy(&GetObject());
}

void UICountDown::Describe(Type<UICountDown>& t) { t.Name("UICountDown").Base<Menu>(); }

}  // namespace game
