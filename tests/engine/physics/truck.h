#pragma once

#include <array>

#include "fixture.h"

namespace engine {

// Three bodies as the game ties them: two axles hang below a chassis. Each wheel feels for the ground with a fan of rays
// and pushes its axle up.
struct TestTruck {
    explicit TestTruck(Vec3 position);

    void Push();                // call it before each step: applies the forces of wheels and engine
    float Sag(int axle) const;  // how far the chassis has sunk towards an axle, metres
    float Gap(int axle) const;  // how far the joint has opened, metres

    Body *chassis, *axles[2];  // front, back
    Joint* joints[2];
    float throttle = 0, steering = 0;  // -1 to 1
    struct Wheel {
        Vec3 hub;  // in the coordinates of the axle's object
        int axle;
    };
    std::array<Wheel, 4> wheels;

private:
    void PushWheel(const Wheel&);
};

}  // namespace engine
