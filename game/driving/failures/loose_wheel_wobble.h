#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

class Wheel;

// On the tyre of a wheel that has come loose: it sways, flops and bobs, and steers only half.
class LooseWheelWobble final : public engine::Behaviour {
public:
    void Init(Wheel&);

    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<LooseWheelWobble>&);

private:
    void Sway(float seconds);

    engine::Ref<Wheel> _wheel;
    engine::Vec3 _prevPos, _prevVel;
    bool _hasPrev = false;
    engine::Vec2 _sway, _swayVel;  // degrees
    float _flopPhase = 0;
    engine::Quat _lastOffset;
    engine::Vec3 _lastLocalOffset;
    float _origSteer = 0;
    bool _steerCaptured = false;
};

}  // namespace game
