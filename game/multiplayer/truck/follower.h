#pragma once

#include <optional>

#include "engine/core/maths.h"

namespace game {

// Every peer simulates every truck, with its driver's input. This pulls such a copy towards where the authority says the
// truck is by now. Plain arithmetic: it knows neither bodies nor clocks.
class Follower {
public:
    struct Motion {
        engine::Vec3 position = {};
        engine::Quat rotation = {};
        engine::Vec3 velocity = {}, angularVelocity = {};
    };
    struct Step {
        double now = 0;  // unscaled seconds
        float dt = 0;
        float roundTrip = 0;       // seconds that a message takes to the authority and back
        bool localDriver = false;  // drivers see their own steering at once, so they are corrected late and gently
        float tick = 0;            // seconds by which a state waits on its way, half at its sender and half at the relay
    };

    // These change `own`. Call one of them in each physics step.
    void FollowVelocity(Motion& own, const Motion& told, const Step&) const;
    void FollowPose(Motion& own, const Motion& told, const Step&);
    void ResetSnapshotBuffer() { currSample_.reset(), overSnapSince_.reset(); }  // call it after a jump

    // After a crash the authority has not heard of it yet: for a while, what happens here counts more. That wears off from
    // the first touch on, however often the trucks touch again.
    static constexpr float hitClassificationVelocityThreshold = 3;  // m/s; slower is a touch
    static float CollisionWindowDuration(float closingSpeed, float roundTrip);
    void StartCollisionWindow(double now, float duration);
    float CorrectionStrength(double now) const;  // 0 at a crash, and 1 again at the end of its window

private:
    struct PositionSample : Motion {
        double receivedTime = 0;
    };

    bool IsTooFar(const Motion& own, const Motion& told, const Step&) const;
    void CaptureSnapshotIfChanged(const Motion& told, double now);
    float Lead(const Step&) const;  // seconds by which the sample is extrapolated
    engine::Vec3 ComputeTargetPosition(const Step&) const;
    engine::Quat ComputeTargetRotation(const Step&) const;

    std::optional<PositionSample> currSample_;
    std::optional<double> overSnapSince_;
    double collisionWindowStart_ = 0, collisionWindowEnd_ = 0;
    float oneWayLatencyEma_ = 0;
};

}  // namespace game
