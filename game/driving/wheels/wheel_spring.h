#pragma once

#include <array>
#include <string_view>
#include <utility>

#include "engine/core/maths.h"
#include "game/driving/wheels/ground_rays.h"

namespace game {

class Wheel;
struct TireRateData;
struct WheelContact;

// For tuning wheels: how far the last step pressed the wheel in, at the point where that was most.
struct SpringReadout {
    float travel = 0, strokePeak = 0;  // metres: now; the furthest since it touched down
    float closing = 0;                 // m/s, towards the ground
    float spring = 0, damper = 0;      // newtons, as are preload, bounce and hysteresis
    float preload = 0, bounce = 0;     // force of the anti-roll bar; the kick of a hard landing
    float hysteresis = 0;              // force that the filter adds
    float slap = 1;                    // factor of all these forces, changed by damage
    // Measured only while WheelTelemetry records: once the tyre gives no more, its hard core meets the ground.
    float rim = 0, overrun = 0;  // newtons, in the step before; metres of the axle's collider below the ground

    // The values in the order of the columns in files, with the names of these columns.
    static constexpr std::pair<std::string_view, float SpringReadout::*> kColumns[] = {
        {"travel", &SpringReadout::travel},   {"overrun", &SpringReadout::overrun},
        {"closing", &SpringReadout::closing}, {"strokePeak", &SpringReadout::strokePeak},
        {"spring", &SpringReadout::spring},   {"damper", &SpringReadout::damper},
        {"preload", &SpringReadout::preload}, {"bounce", &SpringReadout::bounce},
        {"rim", &SpringReadout::rim},         {"hysteresis", &SpringReadout::hysteresis},
        {"slapMul", &SpringReadout::slap},
    };
};

// What suspension and tyre answer where a ray met the ground. The filter goes on from ray to ray and from step to step.
class WheelSpring {
public:
    using Vec3 = engine::Vec3;

    WheelSpring(Wheel& wheel, WheelContact& contact) : wheel_(wheel), contact_(contact) {}

    void Initialise(float mass) { inverseMass_ = 1 / mass; }
    void Begin();  // begins a physics step
    // how much weight the wheel takes, by how the truck leans; 1: as on level ground
    float Share() const { return weightTransfer_; }

    void LimitCompression(const TireRateData&, int slot);
    void Release(int slot) { compressionTime_[slot] = 0; }
    Vec3 TireForce(Vec3 normal, const TireRateData&);
    Vec3 SuspensionForce(float compression, Vec3 normal, const TireRateData&);
    Vec3 SteepFaceForce(float push, Vec3 normal, const TireRateData&);
    float Load() const { return normalSuspensionForce_ + normalTireForce_; }
    const SpringReadout& Readout() const { return readout_; }
    void RecordCore(float sunk) { readout_.overrun = sunk; }        // see SpringReadout
    void RecordCoreHit(float impulse) { coreImpulse_ += impulse; }  // N s

private:
    float WeightTransfer() const;

    Wheel& wheel_;
    WheelContact& contact_;
    float inverseMass_ = 0.05f, weightTransfer_ = 1;
    std::array<float, GroundRays::kSlots> compressionTime_{};
    float springForce_ = 0, damperForce_ = 0, normalVelocity_ = 0, impactKick_ = 0;
    float normalSuspensionForce_ = 0, normalTireForce_ = 0;
    SpringReadout readout_;
    float coreImpulse_ = 0;
};

}  // namespace game
