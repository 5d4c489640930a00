#include "game/multiplayer/truck/follower.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace game {
namespace {

// Metres, seconds, and metres a second.
constexpr float teleportIfDistanceGreaterThan = 9, m_maxTeleportLatencySlack = 12, m_teleportSustainSeconds = 0.5f;
constexpr float m_catchUpHalfLifeScale = 0.35f, m_catchUpCorrectionSpeed = 40, m_maxCorrectionSpeed = 18;
constexpr float m_positionDeadZone = 0.5f, m_positionHalfLife = 0.11f, m_rotationHalfLife = 0.1f;
constexpr float m_driverPositionDeadZone = 1.5f, m_driverPositionHalfLife = 0.28f;
constexpr float m_velocityHalfLife = 0.07f, m_velocityTrustHalfLife = 0.3f, m_velRecaptureStart = 4, m_velRecaptureFull = 12;
constexpr float m_collisionWindowRttFactor = 1.5f, m_collisionWindowMin = 0.05f, m_collisionWindowMax = 1.1f;
constexpr float m_collisionWindowSpeedBoost = 2, m_collisionWindowSpeedRef = 18;
constexpr float kWindowRest = 0.5f;
constexpr float m_extrapolationCapSeconds = 0.05f, m_maxLeadSeconds = 0.25f, m_maxExtrapolationDistance = 7;
constexpr float m_extrapolationFadeStart = 0.12f, m_extrapolationFadeEnd = 0.4f, m_rttEmaAlpha = 0.1f;

float Share(float value, float from, float to) { return Clamp01((value - from) / (to - from)); }
float HalfLifeAlpha(float halfLife, float dt) { return 1 - std::exp2(-dt / halfLife); }
float ExtrapolationConfidence(float age) { return 1 - Share(age, m_extrapolationFadeStart, m_extrapolationFadeEnd); }

}  // namespace

// ---- Crashes

float Follower::CollisionWindowDuration(float closingSpeed, float roundTrip) {
    const float hard = Share(closingSpeed, hitClassificationVelocityThreshold, m_collisionWindowSpeedRef);
    return std::clamp(roundTrip * m_collisionWindowRttFactor * Lerp(1.f, m_collisionWindowSpeedBoost, hard),
                      m_collisionWindowMin, m_collisionWindowMax);
}

// While trucks collide, their places aren't corrected. So that this ends even if they stay in touch, contact extends the
// window only up to a limit, and the next window begins after a rest.
void Follower::StartCollisionWindow(double now, float duration) {
    if (now >= collisionWindowEnd_ + kWindowRest) collisionWindowStart_ = now;
    collisionWindowEnd_ =
        std::max(collisionWindowEnd_, std::min(now + duration, collisionWindowStart_ + m_collisionWindowMax));
}

float Follower::CorrectionStrength(double now) const {
    if (now >= collisionWindowEnd_) return 1;
    const float x = Clamp01(float((now - collisionWindowStart_) / (collisionWindowEnd_ - collisionWindowStart_)));
    return x * x * (3 - 2 * x);
}

// ---- Where the copy should be by now

void Follower::CaptureSnapshotIfChanged(const Motion& told, double now) {
    const bool same = currSample_ && Distance(told.position, currSample_->position) < 1e-5f &&
                      Dot(told.rotation, currSample_->rotation) > 0.999999f;
    if (!same) currSample_ = PositionSample{told, now};
}

float Follower::Lead(const Step& step) const {
    const auto age = float(step.now - currSample_->receivedTime);
    const float lead = step.localDriver
                           ? std::min(age, m_extrapolationCapSeconds)
                           : std::min(age + oneWayLatencyEma_ + step.tick, m_maxLeadSeconds) * ExtrapolationConfidence(age);
    return lead * CorrectionStrength(step.now);
}

Vec3 Follower::ComputeTargetPosition(const Step& step) const {
    const Vec3 offset = currSample_->velocity * Lead(step);
    return currSample_->position +
           offset * (m_maxExtrapolationDistance / std::max(Length(offset), m_maxExtrapolationDistance));
}

Quat Follower::ComputeTargetRotation(const Step& step) const {
    constexpr float kDegrees = 57.29578f;
    const Vec3 spin = currSample_->angularVelocity;
    if (Length(spin) < 0.0001f) return currSample_->rotation;
    return Quat::AngleAxis(Length(spin) * kDegrees * Lead(step), Normalise(spin)) * currSample_->rotation;
}

// ---- Moving the copy there

bool Follower::IsTooFar(const Motion& own, const Motion& told, const Step& step) const {
    if (step.localDriver || CorrectionStrength(step.now) < 1) return false;
    const float latency = oneWayLatencyEma_ > 0.001f ? oneWayLatencyEma_ : step.roundTrip / 2;
    const float allowance = std::min(Length(own.velocity) * latency, m_maxTeleportLatencySlack);
    return Distance(own.position, told.position) > teleportIfDistanceGreaterThan + allowance;
}

void Follower::FollowPose(Motion& own, const Motion& told, const Step& step) {
    const bool catchingUp = IsTooFar(own, told, step);
    overSnapSince_ = catchingUp ? std::optional(overSnapSince_.value_or(step.now)) : std::nullopt;
    if (catchingUp && step.now - *overSnapSince_ > m_teleportSustainSeconds) {
        own.position = told.position, own.rotation = told.rotation;
        return ResetSnapshotBuffer();
    }
    oneWayLatencyEma_ = Lerp(oneWayLatencyEma_, step.roundTrip / 2, m_rttEmaAlpha);
    CaptureSnapshotIfChanged(told, step.now);

    const float strength = CorrectionStrength(step.now);
    const Vec3 error = ComputeTargetPosition(step) - own.position;
    if (const float excess = Length(error) - (step.localDriver ? m_driverPositionDeadZone : m_positionDeadZone);
        excess > 0) {
        const float halfLife =
            step.localDriver ? m_driverPositionHalfLife : m_positionHalfLife * (catchingUp ? m_catchUpHalfLifeScale : 1);
        const float most = (catchingUp ? m_catchUpCorrectionSpeed : m_maxCorrectionSpeed) * step.dt;
        own.position += Normalise(error) * std::min(excess * strength * HalfLifeAlpha(halfLife, step.dt), most);
    }
    if (!step.localDriver)
        own.rotation =
            Slerp(own.rotation, ComputeTargetRotation(step), strength * HalfLifeAlpha(m_rotationHalfLife, step.dt));
}

void Follower::FollowVelocity(Motion& own, const Motion& told, const Step& step) const {
    if (step.localDriver) return;
    const float strength = CorrectionStrength(step.now);
    const float wrong = Share(Distance(own.velocity, told.velocity), m_velRecaptureStart, m_velRecaptureFull);
    const float share =
        strength * HalfLifeAlpha(Lerp(m_velocityTrustHalfLife, m_velocityHalfLife, strength * wrong), step.dt);
    own.velocity = Lerp(own.velocity, told.velocity, share);
    own.angularVelocity = Lerp(own.angularVelocity, told.angularVelocity, share);
}

}  // namespace game
