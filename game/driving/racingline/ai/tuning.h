#pragma once

#include "engine/assets/data_asset.h"

namespace game {

// How computers drive. All of them use the asset "AIDriverTuning".
class AIDriverTuning final : public engine::DataAsset {
public:
    static const AIDriverTuning& Shipped();

    // For planning the way: m/s², metres
    float targetSpeedScale = 1;
    float cornerGrip = 16, planAccel = 5, brakeDecel = 8;
    float minTurnRadius = 8;
    float jumpLaunchScale = 1;  // speed in the air as a share of the speed on the ramp
    float landingBrake = 0.5f;  // share of the usual braking that is left after a landing

    // Pedals
    float offGroundThrottle = 0.3f, airThrottle = 0.5f, slipThrottle = 0.6f;
    float brakeWeight = 1;          // the accelerator wins when it is pressed so many times as far as the brake
    float brakePredictTime = 0.3f;  // seconds
    float overspeedBrakeGain = 1, brakingLookAheadMargin = 1.2f;

    // Steering
    float steeringSmoothing = 0.4f;  // share of the way to where the driver wants it, at each decision
    float steerYawDamping = 0.3f, slideSteerDamping = 0.5f, airSteerScale = 0.3f;
    float lookAheadScale = 1.5f, lookAheadPerSpeed = 0.05f;
    float aimMaxTurn = 40;                                  // degrees: the driver aims no further round a bend
    float cornerScanTime = 2;                               // seconds
    float highSpeedSteerScale = 0.7f, steerFadeSpeed = 30;  // how much it steers at high speed; that speed

    // Values that decide which way to drive is chosen: degrees, m/s
    float cruiseCornerLimit = 0.15f, cruiseMaxAngle = 15;
    float approachLookAheadScale = 15, approachMinAngle = 10, approachScoreGain = 3;
    float driftMaxCornerSpeed = 14, driftRearSteer = 0.6f, driftMaxSlip = 35;
    float slipLimit = 2.5f, driftAlignment = 0.7f, wrongWayAngle = 60;

    // How it avoids other trucks, in metres unless a line says otherwise:
    float avoidTime = 2;       // seconds that the driver looks ahead
    float avoidShiftRate = 3;  // m/s sideways
    float avoidRadius = 1.8f, insideBias = 1, defendRange = 12, followGap = 7, sideClearance = 2.8f;

    // Seconds until a driver gives up and tries something else
    float flippedRespawnTime = 0.5f, reverseStuckTime = 4, respawnStuckTime = 2, lostRespawnTime = 2,
          offTrackRespawnTime = 1;
    float respawnRollSpeed = 0.5f;  // share of the planned speed that the truck has after a respawn

    static void Describe(engine::Type<AIDriverTuning>&);
};

}  // namespace game
