#pragma once

#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/racingline/ai/tuning.h"
#include "game/driving/racingline/speed_profile.h"
#include "game/driving/vehicle/truck_root.h"

namespace game {

// Everything that a driver knows when deciding. The state machine writes it, and its states read it. Metres, seconds.
struct VehicleStateInfo {
    TruckRoot& truck;
    RacingLine& racingLine;
    const AIDriverTuning& tuning;
    const float maxVelocity;  // speed at the limiter, in the highest gear
    const SpeedProfile plan;
    float averageFrictionCoefficient = 1, maxSteeringLock = 1;  // maxSteeringLock is in degrees

    // ---- Now ----
    double now = 0;
    float deltaTime = 0;  // seconds since the previous decision
    Vec3 position = {}, forward = {}, currentVelocity = {}, previousVelocity = {};
    int frontWheelsDown = 0, rearWheelsDown = 0;
    float previousThrottle = 0, previousSteering = 0;

    // ---- On the line ----
    int closestNodeIndex = 0;
    float currentProgress = 0;
    Vec3 closestPointOnLine = {};  // the nearest point on the driver's own plan, which leads round other trucks
    Vec3 aim = {};                 // the point of that plan that the driver steers for
    float trafficOffset = 0;
    float trafficSpeed = engine::kInfinity, jumpSpeedLimit = engine::kInfinity;
    float lostTime = 0, offTrackTime = 0;  // seconds without progress; seconds beside the track
    double completionTime = 0;             // 0: still racing

    float Speed() const { return Length(currentVelocity); }
    float FlatSpeed() const { return Length(RemoveY(currentVelocity)); }
    int WheelsDown() const { return frontWheelsDown + rearWheelsDown; }
    float SinceRespawn() const { return float(now - truck.respawnTime); }
    const InterpolatedPoint& ClosestNode() const { return racingLine.At(closestNodeIndex); }

    // The place beside a point of the line where the driver wants to be.
    Vec3 Planned(const Paths::Path::PathResult& at) const {
        const int index = at.closestInterpolatedNode;
        return racingLine.OffsetPoint(index, at.closestPoint, plan.offsets[std::size_t(index)] + trafficOffset);
    }
};

}  // namespace game
