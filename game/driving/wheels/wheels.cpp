#include "game/driving/wheels/wheels.h"

#include <array>

#include "engine/types/type.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

void Wheels::Initialise() {
    const std::array corners{frontLeftWheel, frontRightWheel, rearLeftWheel, rearRightWheel};
    if (initialised_) return;
    for (const Ref<Wheel>& corner : corners)
        if (!corner || !corner->tireModel) return;
    for (int i = 0; i < 4; i++) corners[i]->wheelPos = WheelPos(i + 1);
    frontWheels = {frontLeftWheel, frontRightWheel};
    rearWheels = {rearLeftWheel, rearRightWheel};
    allWheels.assign(corners.begin(), corners.end());
    allWheels.insert(allWheels.end(), otherWheels.begin(), otherWheels.end());
    initialised_ = true;
}

float Wheels::GetSlip(int index) const {
    const Wheel& wheel = *allWheels.at(index);
    return wheel.contact.slipRatio / wheel.contact.idealSlipRatio;
}

void Wheels::Describe(Type<Wheels>& t) {
    t.Name("Wheels").Base<Behaviour>();
    t.Field("frontLeftWheel", &Wheels::frontLeftWheel);
    t.Field("frontRightWheel", &Wheels::frontRightWheel);
    t.Field("rearLeftWheel", &Wheels::rearLeftWheel);
    t.Field("rearRightWheel", &Wheels::rearRightWheel);
    t.Field("otherWheels", &Wheels::otherWheels);
    t.Method("GetSlip", &Wheels::GetSlip).Takes({"index"});
}

}  // namespace game
