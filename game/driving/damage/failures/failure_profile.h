#pragma once

#include <array>

#include "game/driving/failures/truck_failure.h"

namespace game {

// What chance has made of one truck: which corners are weak, and which three kinds of failure it is prone to.
class FailureProfile {
public:
    FailureProfile();

    struct FailureDamageAttribute {
        float stressSensitivity = 1;
        float impactStrength = 1;  // below 1: weaker hits do
        uint8_t priority = 0;      // 2 the two weak spots, 1 the wildcard
    };
    const FailureDamageAttribute& Of(TruckFailureId id) const { return attributes_[std::size_t(id)]; }
    float WeakPoint(uint32_t corners) const;  // of the weakest of them, at least 1

    static uint32_t CornerMask(TruckFailureId, int point);  // bits of the corners that a point covers

private:
    void Prime(TruckFailureId, float strength, uint8_t priority);

    std::array<float, 4> corners_;
    std::array<FailureDamageAttribute, kFailureKinds> attributes_;
};

}  // namespace game
