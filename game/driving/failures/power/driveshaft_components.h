#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

class TruckRoot;

// A component below a driveshaft that is about to break: it buzzes and sparks, and now and then it clunks, kicks its axle
// and drops the drive.
class DriveshaftShudder final : public engine::Behaviour {
public:
    void Init(engine::Transform& shaft, TruckRoot&, int axle);

    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<DriveshaftShudder>&);

private:
    void Clunk();
    void SetCut(bool) const;
    void Buzz(engine::Quat);

    engine::Ref<engine::Transform> shaft_;
    engine::Ref<TruckRoot> car_;
    int axle_ = 0;
    engine::Quat baseRot_, shownRot_;
    float clunkTimer_ = 0, blipTimer_ = 0, sparkTimer_ = 0, kickSign_ = 1;
};

// The stub of a broken driveshaft, which throws sparks while the throttle is open.
class DriveshaftGrind final : public engine::Behaviour {
public:
    void Init(TruckRoot& car) { car_ = &car; }

    void OnUpdate() override;

    static void Describe(engine::Type<DriveshaftGrind>&);

private:
    engine::Ref<TruckRoot> car_;
    float sparkTimer_ = 0;
};

}  // namespace game
