#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

// Keeps the rods, shocks and shafts that one sees on the axles that move. Pairs of lists: each part has its target at the
// same place in the other. Parts that are missing are skipped.
class SuspensionLinks {
public:
    using Places = std::vector<engine::Ref<engine::Transform>>;

    // These parts look at their targets and reach them. The first nine are 1 m long along z, all later ones 1.25 m.
    Places suspensionModel, suspensionTarget;
    Places suspensionModelMove, suspensionTargetMove;    // these go where their targets are
    Places suspensionModelLockZ, suspensionTargetLockZ;  // these copy the roll of their targets
    bool updateSuspension = true;

    void CaptureSuspensionRestPose();  // works only once
    void UpdateSuspension() const;

    // Moves the axle's pins outwards; 1: to their original places
    void SetAxleTrack(const engine::Transform& axle, float multiplier);

    static void Describe(engine::Type<SuspensionLinks>&);

private:
    struct Rest {
        engine::Quat rotation;
        float length = 0;
    };
    struct TrackMount {
        engine::Ref<engine::Transform> pin;
        float aside;  // metres from the axle's middle to the side, at rest
    };

    std::vector<Rest> rest_;
    std::vector<TrackMount> trackMounts_;
};

}  // namespace game
