#pragma once

#include <functional>

#include "game/driving/failures/wheels/tyre_pose.h"

namespace game {

// A hub that is knocked out of true: its wheel leans, toes in and judders.
class LockedWheelBendVisual final : public TyreMover {
public:
    void Init(Wheel&, float sign);  // `sign`: 1 on the left
    void SetStage(int stage, bool sim);

    void OnLateUpdate() override;

    static void Describe(engine::Type<LockedWheelBendVisual>&);

private:
    float sign_ = 1, phase_ = 0;
    float targetCamber_ = 0, targetToe_ = 0, judder_ = 0, camber_ = 0, toe_ = 0;  // degrees
};

// A seized wheel is dragged along askew and flops about. The knocks that it takes add up until it breaks away.
class SeizedWheelHinge final : public TyreMover {
public:
    // `onBreak` is called when it breaks off. This component ends then
    void Init(Wheel&, float yaw, float breakLoad, std::function<void()> onBreak);

    void OnLateUpdate() override;

    static void Describe(engine::Type<SeizedWheelHinge>&);

private:
    Sway sway_{.stiffness = 28, .damping = 3.5f, .response = 4.5f};
    float yaw_ = 0, spin_ = 0;  // degrees
    float flopPhase_ = 0, load_ = 0, breakLoad_ = 1;
    std::function<void()> onBreak_;
};

}  // namespace game
