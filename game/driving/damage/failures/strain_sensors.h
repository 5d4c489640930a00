#pragma once

#include <array>
#include <map>
#include <optional>

#include "engine/core/maths.h"
#include "game/driving/damage/failures/failure_board.h"
#include "game/driving/damage/failures/suspension_load.h"

namespace engine {
struct Collision;
}

namespace game {

class LostWheels;
class Wheel;

// Tells the failure modules what the truck's physics does to it, and weakens the wheels as the modules say. They don't touch
// the physics themselves.
class StrainSensors {
public:
    using Vec3 = engine::Vec3;

    StrainSensors(DamageController& truck, FailureBoard& board, const LostWheels& lost)
        : truck_(truck), board_(board), lost_(lost) {}

    // ---- In each physics step ----
    void SampleWheel(Wheel&);
    void SampleDrive(float rpmShare, float torque);
    void Sample();  // measures the truck as a whole

    // ---- Blows: wheel_hits.cpp ----
    void PartCollision(const engine::Collision&);  // a collision of a tyre or an axle
    void HitWheel(const Wheel&, int layer, float power, Vec3 point, Vec3 velocity, const engine::Collision*);
    void HitAxle(int axle, int corner, int layer, float power, Vec3 point, Vec3 velocity, const engine::Collision*);

    void EvaluateLanding(float speed);  // in landings.cpp

    // The factors of all kinds of failure are multiplied. A factor of 1 takes an earlier one back.
    void SetGripFactor(TruckFailureId, int corner, float factor);
    void SetSteerFactor(TruckFailureId, int corner, float factor);

    void Reset();

private:
    struct CornerSample {  // values from the last physics step
        bool grounded = false;
        float compression = 0;
        std::optional<TruckSuspensionLoad> load;
    };
    struct Weakened {  // a value of a wheel that failures have weakened
        float original;
        std::map<TruckFailureId, float> factors;

        float With(TruckFailureId, float factor);
    };
    void FlutterFromSample(const Wheel&, int corner);
    TruckSuspensionLoad ReadSuspensionLoad(Wheel&, int corner);

    TruckImpact ImpactOnWheel(int corner, int layer, float power, Vec3 point, Vec3 velocity, const engine::Collision*) const;
    void SoundOfHit(const Wheel&, int layer, float speed) const;
    void DustOfHit(const Wheel&, int layer) const;

    void TrackFlight(bool airborne, Vec3 velocity);
    TruckImpact ImpactOfLanding(int corner, float speed) const;
    void RouteLandingToCornerPair(TruckImpact, int first, int second, FailureBoard::Kinds);
    void RouteVerticalLandingToSuspension(TruckImpact, int axle);

    DamageController& truck_;
    FailureBoard& board_;
    const LostWheels& lost_;
    std::array<double, 4> nextWheelColliderHit_{};
    std::array<double, 2> nextAxleColliderHit_{};
    float airTime_ = 0, peakDescent_ = 0;  // of the present flight: seconds, and the fastest fall in m/s
    float lastRpmNorm_ = 0, lastDriveLoad_ = 0;
    std::array<CornerSample, 4> samples_;
    std::array<std::optional<engine::Quat>, 2> axleRestRelative_;
    std::map<int, Weakened> grip_, steeringLock_;  // by corner
};

}  // namespace game
