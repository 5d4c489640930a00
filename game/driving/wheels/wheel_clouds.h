#pragma once

#include "engine/core/colour.h"
#include "engine/core/maths.h"

namespace game {

class Wheel;

// The direction `way`, or the opposite one if `by` is below 0. Zero if `way` is almost zero.
inline engine::Vec3 Along(engine::Vec3 way, float by) {
    return Dot(way, way) > 0.01f ? Normalise(way) * (by < 0 ? -1.f : 1.f) : engine::Vec3();
}

// Adds a wheel's dust and spray to the pool of clouds, when details are high. Each kind of ground makes its own.
class WheelClouds {
public:
    explicit WheelClouds(Wheel& wheel) : wheel_(wheel) {}

    void Emit(float intensity, float standing, engine::Colour);  // both 0 to 1
    void Roll(float roadSpeed, engine::Colour);                  // what a wheel raises that only rolls; ten times a second
    void Land(float fall, engine::Colour);                       // m/s; spreads over the ground, away from the wheel

private:
    Wheel& wheel_;
    double lastEmitTime_ = 0;
    float volumetricAccum_ = 0, rollAccum_ = 0;  // fractions of a cloud that are left over, and count towards the next one
};

}  // namespace game
