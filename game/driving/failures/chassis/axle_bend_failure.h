#pragma once

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/undo.h"
#include "game/driving/failures/wheels/tyre_pose.h"

namespace game {

// The wheel at the end of a bent axle: it leans, and wobbles a little once it turns.
class OffAxisWheelVisual final : public TyreMover {
public:
    void Init(Wheel&, float sign);

    void OnLateUpdate() override;

    static void Describe(engine::Type<OffAxisWheelVisual>&);

private:
    float sign_ = 1;
};

// Hits from the side, strikes on the axle and bad landings bend one end of its housing: that wheel toes out and grips
// less. Points: the corners. One stage.
class AxleBendFailure final : public FailureModule {
public:
    AxleBendFailure() : FailureModule(TruckFailureId::AxleBend) {}

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;

private:
    void Mend() override;
    void BendHousingMesh(int corner);

    std::array<float, kCorners> wear_{};
    std::array<Owned<OffAxisWheelVisual>, kCorners> visual_;
    std::vector<Undo> housingBent_;  // in the order in which they were bent, since both ends of an axle may be one mesh
};

}  // namespace game
