#pragma once

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/undo.h"

namespace game {

// Hits on its corners and rough landings twist the frame, once and for all: the axles lean against each other, and two
// wheels across the truck lose grip. Points: 0 from the front right or rear left, 1 the other way. One stage.
class ChassisTwistFailure final : public FailureModule {
public:
    ChassisTwistFailure() : FailureModule(TruckFailureId::ChassisTwist) {}

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;

private:
    struct Direction {
        float wear = 0;
        Jitter jitter;
    };

    void Mend() override;

    std::array<Direction, 2> directions_;
    std::vector<Undo> visual_;
};

namespace ChassisTwistVisual {
// Twists the frame and the cage by this angle from end to end
std::vector<Undo> Apply(const TruckRoot&, float twistDegrees);
}  // namespace ChassisTwistVisual

}  // namespace game
