#pragma once

#include <array>
#include <memory>

#include "engine/core/maths.h"
#include "engine/input/device.h"

namespace game {

class TruckRoot;

// Drives the player's truck as a beginner does: with keys only, and seeing everything late. If it gets round, players will.
class ClumsyDriver {
public:
    ClumsyDriver();
    ~ClumsyDriver();

    static constexpr double kLook = 0.1;  // seconds from one look to the next
    void Look(engine::Vec3 goal);         // decides once how to get there

private:
    struct Fingers {
        bool left = false, right = false, throttle = false, brake = false;
    };

    Fingers Decide(const TruckRoot&, engine::Vec3 goal);
    static Fingers Steer(const TruckRoot&, engine::Vec3 goal);
    void Press(const Fingers&);

    std::shared_ptr<engine::Keyboard> keyboard_;
    std::array<Fingers, 3> coming_;  // the last decisions: the fingers follow each of them 0.3 s later
    int decision_ = 0;
    int stuck_ = 0;  // decisions without getting anywhere; below zero while backing off
};

}  // namespace game
