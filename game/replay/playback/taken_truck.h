#pragma once

#include <memory>
#include <vector>

#include "game/replay/recording/replay_recording.h"

namespace engine {
class Renderer;
}

namespace game {

class InputBase;
class Wheel;

// A truck while a replay drives it: its driver, drivetrain, tricks and wheels rest, and it is fed what was recorded.
// Holding its bodies is the stage's business.
class TakenTruck {
public:
    TakenTruck(const ReplayRecording&, int index);  // which has a live truck
    void Release();

    int Index() const { return _index; }
    void Apply(const ReplayEvent&) const;  // of a truck
    void RestWheels() const;               // again: a repair sets them going
    void Show(float time);                 // revs, pedals, wheels and dust; it is hidden outside its rounds

private:
    void SetHidden(bool);

    const ReplayRecording& _recording;
    const ReplayTruck& _data;
    int _index;
    engine::Ref<CarController> _car;
    std::array<engine::Ref<Wheel>, ReplayTruck::WheelCount> _corners;
    std::shared_ptr<InputBase> _input;

    // As it was before.
    std::shared_ptr<InputBase> _previousInput;
    bool _previousMarks = false, _drivetrainEnabled = false, _damageEnabled = false, _tricksEnabled = false;
    std::vector<engine::Ref<Wheel>> _enabledWheels;
    std::array<float, 4> _wheelDamage{};

    bool _hidden = false;
    std::vector<engine::Ref<engine::Renderer>> _hiddenRenderers;
};

}  // namespace game
