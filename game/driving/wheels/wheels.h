#pragma once

#include <vector>

#include "engine/scene/behaviour.h"

namespace game {

class Wheel;

// The wheels of a truck: front left, front right, rear left, rear right, then any others.
class Wheels final : public engine::Behaviour {
public:
    using Group = std::vector<engine::Ref<Wheel>>;

    engine::Ref<Wheel> frontLeftWheel, frontRightWheel, rearLeftWheel, rearRightWheel;
    Group otherWheels;

    Group frontWheels, rearWheels, allWheels;

    void Initialise();               // does nothing unless all four corners have a tyre
    float GetSlip(int index) const;  // 1: the slip at which the tyre grips best

    static void Describe(engine::Type<Wheels>&);

private:
    bool initialised_ = false;
};

}  // namespace game
