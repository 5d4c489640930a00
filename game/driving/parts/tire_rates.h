#pragma once

namespace game {

// How tyre and suspension answer to one kind of ground.
struct TireRateData {
    float tireDamper = 500;
    float suspensionSpring = 60000, suspensionBumpRate = 6000, suspensionReboundRate = 12000;
    float maxCompression = 1, maxCompressionTime = 1;  // metres; seconds until it holds
    float faceGrip = 0, faceKickLift = 0;              // on steep faces
};

struct TireRates {
    static const TireRateData& GetRates(int layer);
};

}  // namespace game
