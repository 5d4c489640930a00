#pragma once

#include <functional>

#include "game/driving/failures/wheels/tyre_pose.h"

namespace game {

// A hub that is knocked out of true: its wheel leans, toes in and judders.
class LockedWheelBendVisual final : public TyreMover {
public:
    void Init(Wheel&, float sign);  // 1 on the left
    void SetStage(int stage, bool sim);

    void OnLateUpdate() override;

    static void Describe(engine::Type<LockedWheelBendVisual>&);

private:
    float _sign = 1, _phase = 0;
    float _targetCamber = 0, _targetToe = 0, _judder = 0, _camber = 0, _toe = 0;  // degrees
};

// A seized wheel is dragged along askew and flops about. The knocks that it takes add up until it breaks away.
class SeizedWheelHinge final : public TyreMover {
public:
    void Init(Wheel&, float yaw, float breakLoad, std::function<void()> onBreak);  // then it ends

    void OnLateUpdate() override;

    static void Describe(engine::Type<SeizedWheelHinge>&);

private:
    Sway _sway{.stiffness = 28, .damping = 3.5f, .response = 4.5f};
    float _yaw = 0, _spin = 0;  // degrees
    float _flopPhase = 0, _load = 0, _breakLoad = 1;
    std::function<void()> _onBreak;
};

}  // namespace game
