#pragma once

namespace game {

class Wheel;

// The load on one corner of a truck in this physics step. Rates only count growth.
struct TruckSuspensionLoad {
    Wheel* wheel = nullptr;
    int corner = 0;
    float compression = 0;       // metres
    float compressionRatio = 0;  // compression as a share of the wheel's radius
    float compressionRate = 0;   // m/s
    float contactLoad = 0;       // 1: as at rest; 0 in the air
    float axleAngle = 0;         // degrees that the axle has turned against the chassis since the first sample
    float jointStretch = 0;      // metres between the two anchors of the axle's joint
    float jointStretchRate = 0;  // m/s
    float jointForce = 0;        // N
};

}  // namespace game
