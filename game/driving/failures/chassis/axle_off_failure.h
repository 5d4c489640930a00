#pragma once

#include "game/driving/failures/failure_module.h"

namespace game {

// A whole axle tears out of its mounts, twice as soon when something there has failed before. Points: the axles. One stage.
class AxleOffFailure final : public FailureModule {
public:
    AxleOffFailure() : FailureModule(TruckFailureId::AxleOff) {}

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;

private:
    struct Axle {
        float tearWear = 0;
        Jitter tearJitter;
    };

    engine::Subscription Watch() override;
    void Mend() override { axles_ = {}; }
    void OnSuspensionLoad(const TruckSuspensionLoad&);
    bool AxleMountCompromised(int axle) const;
    void TryTearOff(int axle);

    std::array<Axle, kAxles> axles_;
};

}  // namespace game
