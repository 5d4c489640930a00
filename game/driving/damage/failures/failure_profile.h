#pragma once

#include <array>

#include "game/driving/failures/truck_failure.h"

namespace game {

// The random weaknesses of one truck: its weak corners, and the three kinds of failure that happen to it most.
class FailureProfile {
public:
    FailureProfile();

    struct FailureDamageAttribute {
        float stressSensitivity = 1;
        float impactStrength = 1;  // below 1, weaker hits cause this failure
        uint8_t priority = 0;      // 2 the two weak spots, 1 the wildcard
    };
    const FailureDamageAttribute& Of(TruckFailureId id) const { return attributes_[std::size_t(id)]; }
    float WeakPoint(uint32_t corners) const;  // how weak the weakest of these corners is; at least 1

    static uint32_t CornerMask(TruckFailureId, int point);  // bits of the corners that a point covers

private:
    void Prime(TruckFailureId, float strength, uint8_t priority);

    std::array<float, 4> corners_;
    std::array<FailureDamageAttribute, kFailureKinds> attributes_;
};

}  // namespace game
