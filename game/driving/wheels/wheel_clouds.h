#pragma once

#include "engine/core/colour.h"
#include "engine/core/maths.h"

namespace game {

class Wheel;

// That way, or the other one for an amount below 0; nothing where there is hardly any way.
inline engine::Vec3 Along(engine::Vec3 way, float by) {
    return Dot(way, way) > 0.01f ? Normalise(way) * (by < 0 ? -1.f : 1.f) : engine::Vec3();
}

// What a wheel throws into the pool of clouds, at high detail: each kind of ground answers it in its own way.
class WheelClouds {
public:
    explicit WheelClouds(Wheel& wheel) : wheel_(wheel) {}

    void Emit(float intensity, float standing, engine::Colour);  // both 0 to 1
    void Roll(float roadSpeed, engine::Colour);                  // what a wheel raises that only rolls; ten times a second
    void Land(float fall, engine::Colour);                       // m/s; spreads over the ground, away from the wheel

private:
    Wheel& wheel_;
    double lastEmitTime_ = 0;
    float volumetricAccum_ = 0, rollAccum_ = 0;  // the part of a cloud that is still owed
};

}  // namespace game
