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
    TakenTruck(const ReplayRecording&, int index);  // the recorded truck must have a live one in the scene
    void Release();

    int Index() const { return index_; }
    void Apply(const ReplayEvent&) const;  // call it for events of this truck
    void ResetMachinery() const;           // removes all failures from the truck's machinery
    void RestWheels() const;               // call it again after a repair, which makes the wheels turn
    void Show(float time);                 // shows revs, pedals, wheels and dust; the truck is hidden outside its rounds

private:
    void SetHidden(bool);

    const ReplayRecording& recording_;
    const ReplayTruck& data_;
    int index_;
    engine::Ref<TruckRoot> car_;
    std::array<engine::Ref<Wheel>, ReplayTruck::WheelCount> corners_;
    std::shared_ptr<InputBase> input_;

    // The truck's state before the replay:
    std::shared_ptr<InputBase> previousInput_;
    bool previousMarks_ = false, drivetrainEnabled_ = false, damageEnabled_ = false, tricksEnabled_ = false;
    std::vector<engine::Ref<Wheel>> enabledWheels_;
    std::array<float, 4> wheelDamage_{};

    bool hidden_ = false;
    std::vector<engine::Ref<engine::Renderer>> hiddenRenderers_;
};

}  // namespace game
