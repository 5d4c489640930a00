#include "game/shell/timers.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/render/material.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/tween.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/ui/labels.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

void UITimer::OnAwake() { timerText_ = Get<ui::sprite::Label>(); }
void UITimer::Describe(Type<UITimer>& t) { t.Name("UITimer").Base<Menu>(); }

// ---- Countdown

double UITimerCountDown::Now() const { return useRealTime_ ? Time::Real() : Time::Now(); }
int UITimerCountDown::ElapsedTime() const { return RoundToInt(float(Time::Now() - startedTime)); }

void UITimerCountDown::OnAwake() {
    UITimer::OnAwake();
    timerText_->Set("ROAMING...");
    instance_ = this;
    SetVisibility(true);
}
void UITimerCountDown::OnDestroy() {
    UITimer::OnDestroy();
    if (instance_.Get() == this) instance_ = nullptr;
}

void UITimerCountDown::RaiseEvent(UITimerEventEnum event) {
    stopped_ = event == UITimerEventEnum::Stopped;
    timerEvent.Raise(event);
}
void UITimerCountDown::StartTimer(int seconds, bool realTime) {
    useRealTime_ = realTime;
    RaiseEvent(UITimerEventEnum::Started);
    startedTime = Now();
    targetTime_ = seconds;
    state = UITimerEventEnum::Started;
}
void UITimerCountDown::StopTimer() { RaiseEvent(UITimerEventEnum::Stopped); }
void UITimerCountDown::PauseTimer() {
    if (stopped_ || paused_) return;
    paused_ = true;
    pausedTime_ = Now();
    RaiseEvent(UITimerEventEnum::Paused);
}
void UITimerCountDown::ResumeTimer() {
    if (!paused_) return;
    paused_ = false;
    startedTime += Now() - pausedTime_;
    RaiseEvent(UITimerEventEnum::Started);
}

void UITimerCountDown::OnLateUpdate() {
    UITimer::OnLateUpdate();
    if (stopped_ || paused_) return;
    currentTimeFloat_ = float(std::max(startedTime + targetTime_ - Now(), -1.0));
    currentTime_ = int(std::ceil(currentTimeFloat_));
    if (std::exchange(previousTime_, currentTime_) == currentTime_) return;
    timerText_->Set(TimeHelperS::MMSS(float(std::max(currentTime_, 0))));
    if (currentTime_ >= 0) return;
    state = UITimerEventEnum::Stopped;
    RaiseEvent(UITimerEventEnum::Stopped);
}

void UITimerCountDown::SetTarget(int seconds) {
    targetTime_ = seconds;
    Transform& label = timerText_->GetTransform();
    ui::FinishTweens(label);
    ui::Bounce(label, Vec3::One(), {.seconds = 1.5f});
}
void UITimerCountDown::Add(int seconds) { SetTarget(targetTime_ + seconds); }
void UITimerCountDown::Subtract(int seconds) { SetTarget(targetTime_ - seconds); }
void UITimerCountDown::Subtract(int seconds, int min) {
    const int elapsed = int(Time::Now() - startedTime);
    SetTarget(std::max(std::min(targetTime_ - seconds, 1000), elapsed + min));
}

void UITimerCountDown::SetBlue() { SetMaterial(*timerText_, blue.Get()); }
void UITimerCountDown::SetWhite() { SetMaterial(*timerText_, white.Get()); }

void UITimerCountDown::Describe(Type<UITimerCountDown>& t) {
    t.Name("UITimerCountDown").Base<UITimer>();
    t.Field("blue", &UITimerCountDown::blue);
    t.Field("white", &UITimerCountDown::white);
}

// ---- Stopwatch

void UITimerCountUp::StartTimer(int maxSeconds, bool) {
    stopped_ = false;
    startedTime_ = Time::Now();
    maxTime_ = maxSeconds;
}

void UITimerCountUp::OnLateUpdate() {
    UITimer::OnLateUpdate();
    if (stopped_ || GameModeMachine::IsPaused()) return;
    currentTime_ = float(Time::Now() - startedTime_);
    if (maxTime_ && currentTime_ >= float(maxTime_)) return StopTimer();
    timerText_->Set(TimeHelperS::MMSS(currentTime_));
}

void UITimerCountUp::Describe(Type<UITimerCountUp>& t) { t.Name("UITimerCountUp").Base<UITimer>(); }

}  // namespace game
