#pragma once

#include "game/driving/failures/wheels/tyre_pose.h"

namespace game {

// A component on the tyre of a wheel that has come loose: it sways, flops and bobs, and the truck rides on that.
class LooseWheelWobble final : public TyreMover {
public:
    static constexpr float SteerFactor = 0.5f;  // what is left of such a wheel's steering lock

    void Init(Wheel& wheel) { Begin(wheel, TyrePose::Loose); }

    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<LooseWheelWobble>&);

private:
    Sway sway_{.stiffness = 34, .damping = 4, .response = 3.5f};
    float flopPhase_ = 0;
};

}  // namespace game
