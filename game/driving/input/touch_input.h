#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/core/event.h"
#include "game/driving/input/attendance.h"
#include "game/driving/input/felt_drive.h"
#include "game/driving/input/input_base.h"

namespace game {
class TrackProgressTracker;

class TruckBody;

Pedals PullUp(const TruckRoot&);  // the pedals that stop a truck and keep it there

enum class InputMode { Tap, Accelerometer, Joystick };

// The player: pads on the screen, tilt, keyboard and controller. Keyboard and controller win.
// A respawn goes to `gameMode`; without one the truck is put on its wheels where it lies.
class InputiPhone final : public InputBase {
public:
    InputMode steeringMode, throttleMode;
    bool allowInput = false;     // false before the start, and while a run is frozen
    bool pullsUp = false;        // while input isn't allowed, the truck brakes to a halt. False: it rolls on
    float throttleOverride = 0;  // the throttle that a mode sets in the meantime
    bool throttleOverrideUsed = false;
    float cooldown = 2;  // seconds until the next respawn or action counts

    static inline InputiPhone* instance = nullptr;  // the newest, while it lives
    static inline constinit engine::Event<bool> onFireActionEvent, onPatrolLightActionEvent, onExhaustActionEvent;

    static bool InvertRearSteer();  // a setting
    static void SetInvertRearSteer(bool);

    InputiPhone(InputMode steering, InputMode throttle);
    ~InputiPhone() override;

    void Initialise(TruckRoot&) override;  // also applies the saved input modes
    // Call this one for a race: it also measures the truck's progress.
    void Initialise(TruckRoot&, RacingLine& racingLine, float trackLength);
    void DeInitialise(TruckRoot&) override;
    void InitialiseActionButtons(TruckRoot&);  // call it again when the truck's gadgets have changed

    void SetSteeringMode(InputMode steering, InputMode throttle);
    void SetDefaultTCSState(bool enabled);

    void OnSteerChanged(int value) { steeringPosition_ = value; }
    void OnThrottleChanged(int value);
    void OnResetThrottleAndSteer();
    void OnCamera() const;
    void OnRespawn();
    void OnFireAction();
    void OnPatrolLightAction();
    void OnExhaustAction();

    void Press(TruckRoot&, Pedals& ofTruck) override;
    void ManualFixedUpdate(TruckRoot&) override;
    void ManualSlowUpdate(TruckRoot&) override;

private:
    void LinkUI();
    void Toggle(bool& state, const engine::Event<bool>& told, void (TruckBody::*act)(bool));
    void ReadPads(const TruckRoot&);
    void ReadActions();
    void EaseThrottle(const TruckRoot&);
    void LetGoAfterFall(const TruckRoot&);
    void Freeze();

    static inline std::optional<bool> invertRearSteer_;  // the setting as it was last read

    engine::Ref<TruckRoot> carController_;
    std::vector<engine::Subscription> links_;  // connections to the controls on the screen
    float eased_ = 1;                          // share of the throttle that a pressed key gives now
    int steeringPosition_ = 0, throttlePosition_ = 0, brakePosition_ = 0;
    bool onActionFire_ = false, onActionPatrolLight_ = false, onActionExhaust_ = false;
    bool defaultTCSEnabled_ = true;
    std::unique_ptr<TrackProgressTracker> tracker_;  // only set in a race
    float footing_ = 1;                              // of the truck, a step before
    bool hasLetGo_ = false;
    double unsteadyAt_ = 0;
    FeltDrive felt_;
    Attendance attendance_;
};

}  // namespace game
