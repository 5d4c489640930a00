#pragma once

#include "engine/core/event.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/ui/menu.h"

namespace engine {
class Material;
}

namespace game {

enum class TimerFormat { MMSSmm = 0, MMSS = 1, SSmm = 2, SSmmm = 3, SSmmDot = 4, SSmmmDot = 5, SmmmDot = 6 };
enum class UITimerEventEnum { Started = 0, Stopped = 1, Paused = 2 };

// A clock on the screen, shown by the label on its own object.
class UITimer : public Menu {
public:
    engine::Event<UITimerEventEnum> timerEvent;
    TimerFormat format = TimerFormat::MMSS;  // only stored: all timers show minutes and seconds

    virtual void StartTimer(int seconds, bool useRealTime) {}
    virtual void StopTimer() {}
    virtual void PauseTimer() {}
    virtual void ResumeTimer() {}
    virtual void ManualUpdate() {}  // called each frame for timers that Generator::Timers has made

    bool Stopped() const { return stopped_; }
    engine::ui::sprite::Label* TimerText() const { return timerText_.Get(); }

    void OnAwake() override;  // leaves out that of Menu, so that the timer isn't one of the menus that are found by name
    static void Describe(engine::Type<UITimer>&);

protected:
    engine::Ref<engine::ui::sprite::Label> timerText_;
    bool stopped_ = true;
};

// The time that is left of a run. It ends, with an event, one second after it shows "00:00".
class UITimerCountDown final : public UITimer {
public:
    engine::Ref<engine::Material> blue, white;  // the label's materials: in overtime, and otherwise

    static UITimerCountDown* Instance() { return instance_.Get(); }  // the newest; nullptr: there is none

    void StartTimer(int seconds, bool useRealTime) override;  // a paused timer starts when it is resumed
    void StopTimer() override;
    void PauseTimer() override;
    void ResumeTimer() override;

    void Add(int seconds);
    void Subtract(int seconds);
    void Subtract(int seconds, int min);  // takes seconds off, but leaves at least `min`
    void SetBlue();
    void SetWhite();

    UITimerEventEnum state = UITimerEventEnum::Started;  // Stopped only once time has run out
    bool Paused() const { return paused_; }
    int TargetTime() const { return targetTime_; }    // seconds
    int CurrentTime() const { return currentTime_; }  // whole seconds left, rounded up; -1 at the end
    float CurrentTimeFloat() const { return currentTimeFloat_; }
    int ElapsedTime() const;  // in seconds of game time
    double startedTime = 0;   // each pause moves it forward by its own length

    void OnAwake() override;
    void OnLateUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UITimerCountDown>&);

private:
    double Now() const;
    void SetTarget(int seconds);
    void RaiseEvent(UITimerEventEnum);

    static inline engine::Ref<UITimerCountDown> instance_;

    int targetTime_ = 0, currentTime_ = 0, previousTime_ = 0;
    float currentTimeFloat_ = 0;
    double pausedTime_ = 0;
    bool paused_ = false, useRealTime_ = false;
};

// A stopwatch of game time.
class UITimerCountUp final : public UITimer {
public:
    void StartTimer(int maxSeconds, bool) override;  // 0: no limit; it runs until it is stopped
    void StopTimer() override { stopped_ = true; }

    float CurrentTime() const { return currentTime_; }  // seconds

    void OnLateUpdate() override;
    static void Describe(engine::Type<UITimerCountUp>&);

private:
    double startedTime_ = 0;
    float currentTime_ = 0;
    int maxTime_ = 0;
};

}  // namespace game
