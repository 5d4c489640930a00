#include "game/driving/wheels/wheel_spring.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/tire_rates.h"
#include "game/driving/wheels/tyre_grip.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

// A raised nose loads the rear wheels, a lowered one the front wheels: from 30 degrees on, and twice at the vertical. A
// truck on its side loads the lower wheels in the same way, by half.
float WheelSpring::WeightTransfer() const {
    const auto beyond30 = [](float lean) { return 2 * (std::abs(lean) - 0.5f); };
    const Transform& truck = wheel_.carController->GetTransform();
    const float nose = truck.Forward().y, side = truck.Right().y;

    float load = 1;
    if (wheel_.isFront != (nose > 0) && beyond30(nose) >= 0) load += std::min(beyond30(nose), 1.f);
    if ((side > 0) == (wheel_.side < 0) && beyond30(side) >= 0) load *= 1 + 0.5f * std::min(beyond30(side), 1.f);
    return load;
}

void WheelSpring::Begin() {
    weightTransfer_ = WeightTransfer();
    readout_ = {.strokePeak = readout_.travel > 0 ? readout_.strokePeak : 0,
                .rim = std::exchange(coreImpulse_, 0.f) / Time::Delta()};
}

// Soft props give way: after a while they press the tyre in only so far.
void WheelSpring::LimitCompression(const TireRateData& rates, int slot) {
    if (contact_.compression > rates.maxCompression) compressionTime_[slot] += Time::Delta();
    else if (contact_.compression < rates.maxCompression) compressionTime_[slot] = 0;
    if (compressionTime_[slot] > rates.maxCompressionTime)
        contact_.compression = std::clamp(contact_.compression, 0.f, rates.maxCompression);
}

// The tyre's own give: the suspension's last force, filtered.
Vec3 WheelSpring::TireForce(Vec3 normal, const TireRateData& rates) {
    const float step = Time::Delta();
    normalVelocity_ += (normalVelocity_ - springForce_ * inverseMass_ * step) * step;
    damperForce_ = normalVelocity_ * rates.tireDamper;
    const float force = springForce_ + (springForce_ - normalVelocity_ * inverseMass_ / step) * step;
    normalTireForce_ = std::max(force, 0.f);
    return normal * normalTireForce_;
}

Vec3 WheelSpring::SuspensionForce(float pressed, Vec3 normal, const TireRateData& rates) {
    const float step = Time::Delta(), most = 100 * wheel_.body->Mass();
    springForce_ = rates.suspensionSpring * pressed;
    float closing = -contact_.normalVelocity;
    closing += (springForce_ * inverseMass_ * step - closing) * step;
    normalVelocity_ = closing;

    damperForce_ = closing >= 0 ? rates.suspensionBumpRate * closing : damperForce_ + rates.suspensionReboundRate * closing;
    const float force = damperForce_ + springForce_ + wheel_.antiRollBarForce;
    const float filtered = force + (force - closing * inverseMass_ / step) * step;
    normalSuspensionForce_ = std::clamp(filtered, 0.f, most);

    const float tooFast = std::max(closing - wheel_.hardImpactSpeed, 0.f);
    const float kick = tooFast * tooFast * wheel_.hardImpactBounceRate * Wheel::landingKickScale;
    const float total = std::min(normalSuspensionForce_ + kick, most);
    impactKick_ = wheel_.damageSuspensionBounceScale * (total - normalSuspensionForce_);
    if (pressed > readout_.travel)
        readout_ = {.travel = pressed,
                    .strokePeak = std::max(readout_.strokePeak, pressed),
                    .closing = -contact_.normalVelocity,
                    .spring = springForce_,
                    .damper = damperForce_,
                    .preload = wheel_.antiRollBarForce,
                    .bounce = impactKick_,
                    .hysteresis = filtered - force,
                    .slap = wheel_.damageSuspensionBounceScale,
                    .rim = readout_.rim};
    return normal * total * wheel_.damageSuspensionBounceScale;
}

// Lets a turning wheel climb the steep side of a car or a kerb: the tread kicks it up, and pulls along the face.
Vec3 WheelSpring::SteepFaceForce(float push, Vec3 normal, const TireRateData& rates) {
    if (Wheel::faceGripMaxNormalY == 0 || (rates.faceGrip <= 0 && rates.faceKickLift <= 0)) return {};
    const float steep = 1 - std::abs(normal.y) / Wheel::faceGripMaxNormalY;
    if (steep <= 0) return {};

    const float climb = std::clamp(1 - wheel_.body->Velocity().y / Wheel::faceMaxClimbSpeed, 0.f, 1.f);
    Vec3 force;
    if (std::abs(wheel_.angularVelocity) * wheel_.radius > Wheel::faceKickMinTreadSpeed) {
        const float kick = climb * rates.faceKickLift * steep * impactKick_ * contact_.angleMultiplier;
        force += ((wheel_.angularVelocity < 0 ? -contact_.forwardNormal : contact_.forwardNormal) - normal) * kick;
        push -= kick;
    }
    const float step = Time::Delta();
    const float approach = std::clamp(-contact_.normalVelocity / Wheel::faceGripFullApproach, 0.f, 1.f);
    const float slip = wheel_.angularVelocity * wheel_.radius - contact_.wheelRoadVelo;
    const float enough =
        std::abs(slip) / (step * (1 / wheel_.body->Mass() + wheel_.radius * wheel_.radius * wheel_.grip->InverseInertia()));
    const float grip =
        climb * approach * (slip < 0 ? -steep : steep) * std::min(std::max(push, 0.f) * rates.faceGrip, enough);
    wheel_.angularVelocity -= wheel_.grip->InverseInertia() * step * wheel_.radius * grip;
    return force + contact_.forwardNormal * grip;
}

}  // namespace game
