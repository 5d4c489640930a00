#pragma once

#include <array>

#include "fixture.h"

namespace engine {

// A truck of three bodies, connected like the game's: two axles below a chassis. Each wheel casts several rays at the
// ground, and pushes its axle up.
struct TestTruck {
    explicit TestTruck(Vec3 position);

    void Push();                // call it before each step: applies the forces of wheels and engine
    float Sag(int axle) const;  // how far the chassis has sunk towards an axle, metres
    float Gap(int axle) const;  // how far the joint has opened, metres

    Body *chassis, *axles[2];  // the first axle is the front one
    Joint* joints[2];
    float throttle = 0, steering = 0;  // -1 to 1
    struct Wheel {
        Vec3 hub;  // a wheel's centre, in its axle's coordinates
        int axle;
    };
    std::array<Wheel, 4> wheels;

private:
    void PushWheel(const Wheel&);
};

}  // namespace engine
