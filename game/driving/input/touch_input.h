#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/core/event.h"
#include "game/driving/input/input_base.h"

namespace KRBRacingLine {
class TrackProgressTracker;
}

namespace game {

class TruckBody;

enum class InputMode { Tap, Accelerometer, Joystick };

// The player: pads on the screen, tilt, keyboard and controller. Keyboard and controller win.
// A respawn goes to `gameMode`; without one the truck is put on its wheels where it lies.
class InputiPhone final : public InputBase {
public:
    InputMode steeringMode, throttleMode;
    bool AllowInput = false;     // false before the start, and while a run is frozen
    float ThrottleOverride = 0;  // what a mode forces meanwhile
    bool ThrottleOverrideUsed = false;
    float cooldown = 2;  // seconds until the next respawn or action counts

    static inline InputiPhone* Instance = nullptr;  // the newest, while it lives
    static inline constinit engine::Event<bool> OnFireActionEvent, OnPatrolLightActionEvent, OnExhaustActionEvent;

    static bool InvertRearSteer();  // a setting
    static void SetInvertRearSteer(bool);

    InputiPhone(InputMode steering, InputMode throttle);
    ~InputiPhone() override;

    void Initialise(CarController&) override;  // takes the saved modes
    // For a race, whose progress it then measures.
    void Initialise(CarController&, RacingLine& racingLine, float trackLength);
    void DeInitialise(CarController&) override;
    void InitialiseActionButtons(CarController&);  // again when the truck has other gadgets

    void SetSteeringMode(InputMode steering, InputMode throttle);
    void SetDefaultTCSState(bool enabled);

    void OnSteerChanged(int value) { steeringPosition = value; }
    void OnThrottleChanged(int value);
    void OnResetThrottleAndSteer();
    void OnCamera() const;
    void OnRespawn();
    void OnFireAction();
    void OnPatrolLightAction();
    void OnExhaustAction();

    void Press(CarController&, Pedals& ofTruck) override;
    void ManualFixedUpdate(CarController&) override;
    void ManualSlowUpdate(CarController&) override;

private:
    void LinkUI();
    void Toggle(bool& state, const engine::Event<bool>& told, void (TruckBody::*act)(bool));
    void ReadPads(const CarController&);
    void ReadActions();
    void Freeze();

    static inline std::optional<bool> invertRearSteer;  // as last read

    engine::Ref<CarController> carController;
    std::vector<engine::Subscription> links;  // to the controls on the screen
    int steeringPosition = 0, throttlePosition = 0, brakePosition = 0;
    bool onActionFire = false, onActionPatrolLight = false, onActionExhaust = false;
    bool _defaultTCSEnabled = true;
    std::unique_ptr<KRBRacingLine::TrackProgressTracker> tracker;  // in a race
};

}  // namespace game
