#pragma once

namespace game {

// The springs and dampers between a wheel's hub and one kind of ground. All trucks have the same.
struct TireRateData {
    float tireDamper = 500;                                          // N s/m, like the other dampers
    float suspensionSpring = 60000;                                  // N/m
    float suspensionBumpRate = 6000, suspensionReboundRate = 12000;  // dampers: when it is pressed in, and when it comes out
    // metres; seconds after which the tyre is pressed in no further than that
    float maxCompression = 1, maxCompressionTime = 1;
    float faceGrip = 0, faceKickLift = 0;  // on steep faces
};

struct TireRates {
    static const TireRateData& GetRates(int layer);
};

}  // namespace game
