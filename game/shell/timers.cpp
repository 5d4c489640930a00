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

void UITimer::OnAwake() { timerText = Get<ui::sprite::Label>(); }
void UITimer::Describe(Type<UITimer>& t) { t.Name("UITimer").Base<Menu>(); }

// ---- What is left

double UITimerCountDown::Now() const { return useRealTime ? Time::Real() : Time::Now(); }
int UITimerCountDown::ElapsedTime() const { return RoundToInt(float(Time::Now() - StartedTime)); }

void UITimerCountDown::OnAwake() {
    UITimer::OnAwake();
    timerText->Set("ROAMING...");
    instance = this;
    SetVisibility(true);
}
void UITimerCountDown::OnDestroy() {
    UITimer::OnDestroy();
    if (instance.Get() == this) instance = nullptr;
}

void UITimerCountDown::RaiseEvent(UITimerEventEnum event) {
    stopped = event == UITimerEventEnum::Stopped;
    timerEvent.Raise(event);
}
void UITimerCountDown::StartTimer(int seconds, bool realTime) {
    useRealTime = realTime;
    RaiseEvent(UITimerEventEnum::Started);
    StartedTime = Now();
    targetTime = seconds;
    State = UITimerEventEnum::Started;
}
void UITimerCountDown::StopTimer() { RaiseEvent(UITimerEventEnum::Stopped); }
void UITimerCountDown::PauseTimer() {
    if (stopped || paused) return;
    paused = true;
    pausedTime = Now();
    RaiseEvent(UITimerEventEnum::Paused);
}
void UITimerCountDown::ResumeTimer() {
    if (!paused) return;
    paused = false;
    StartedTime += Now() - pausedTime;
    RaiseEvent(UITimerEventEnum::Started);
}

void UITimerCountDown::OnLateUpdate() {
    UITimer::OnLateUpdate();
    if (stopped || paused) return;
    currentTimeFloat = float(std::max(StartedTime + targetTime - Now(), -1.0));
    currentTime = int(std::ceil(currentTimeFloat));
    if (std::exchange(previousTime, currentTime) == currentTime) return;
    timerText->Set(TimeHelperS::MMSS(float(std::max(currentTime, 0))));
    if (currentTime >= 0) return;
    State = UITimerEventEnum::Stopped;
    RaiseEvent(UITimerEventEnum::Stopped);
}

void UITimerCountDown::SetTarget(int seconds) {
    targetTime = seconds;
    Transform& label = timerText->GetTransform();
    ui::FinishTweens(label);
    ui::Bounce(label, Vec3::One(), {.seconds = 1.5f});
}
void UITimerCountDown::Add(int seconds) { SetTarget(targetTime + seconds); }
void UITimerCountDown::Subtract(int seconds) { SetTarget(targetTime - seconds); }
void UITimerCountDown::Subtract(int seconds, int min) {
    const int elapsed = int(Time::Now() - StartedTime);
    SetTarget(std::max(std::min(targetTime - seconds, 1000), elapsed + min));
}

void UITimerCountDown::SetBlue() { SetMaterial(*timerText, blue.Get()); }
void UITimerCountDown::SetWhite() { SetMaterial(*timerText, white.Get()); }

void UITimerCountDown::Describe(Type<UITimerCountDown>& t) {
    t.Name("UITimerCountDown").Base<UITimer>();
    t.Field("blue", &UITimerCountDown::blue);
    t.Field("white", &UITimerCountDown::white);
}

// ---- What has passed

void UITimerCountUp::StartTimer(int maxSeconds, bool) {
    stopped = false;
    startedTime = Time::Now();
    maxTime = maxSeconds;
}

void UITimerCountUp::OnLateUpdate() {
    UITimer::OnLateUpdate();
    if (stopped || GameModeMachine::IsPaused()) return;
    currentTime = float(Time::Now() - startedTime);
    if (maxTime && currentTime >= float(maxTime)) return StopTimer();
    timerText->Set(TimeHelperS::MMSS(currentTime));
}

void UITimerCountUp::Describe(Type<UITimerCountUp>& t) { t.Name("UITimerCountUp").Base<UITimer>(); }

}  // namespace game
