#pragma once

#include <array>

#include "engine/core/maths.h"
#include "game/driving/wheels/ground_rays.h"

namespace game {

class Wheel;
struct TireRateData;
struct WheelContact;

// What suspension and tyre answer where a ray met the ground. The filter goes on from ray to ray and from step to step.
class WheelSpring {
public:
    using Vec3 = engine::Vec3;

    WheelSpring(Wheel& wheel, WheelContact& contact) : wheel_(wheel), contact_(contact) {}

    void Initialise(float mass) { inverseMass_ = 1 / mass; }
    void Begin() { weightTransfer_ = WeightTransfer(); }  // a physics step
    float Share() const { return weightTransfer_; }       // of the truck's weight, by how it leans; 1: on level ground

    void LimitCompression(const TireRateData&, int slot);
    void Release(int slot) { compressionTime_[slot] = 0; }
    Vec3 TireForce(Vec3 normal, const TireRateData&);
    Vec3 SuspensionForce(float compression, Vec3 normal, const TireRateData&);
    Vec3 SteepFaceForce(float push, Vec3 normal, const TireRateData&);
    float Load() const { return normalSuspensionForce_ + normalTireForce_; }

private:
    float WeightTransfer() const;

    Wheel& wheel_;
    WheelContact& contact_;
    float inverseMass_ = 0.05f, weightTransfer_ = 1;
    std::array<float, GroundRays::kSlots> compressionTime_{};
    float springForce_ = 0, damperForce_ = 0, normalVelocity_ = 0, impactKick_ = 0;
    float normalSuspensionForce_ = 0, normalTireForce_ = 0;
};

}  // namespace game
