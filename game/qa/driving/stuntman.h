#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/task.h"

namespace game {

// A stunt with fixed input: the truck starts from rest, drives up to a ramp, and after the take-off these keys are pressed.
struct Stunt {
    struct Keys {
        std::string keys;   // keys of W, A, S and D that are held together
        float seconds = 0;  // 0: until the stunt is over
    };
    engine::Vec2 at;    // the middle of a ramp, or any place
    float turn = 0;     // direction in which the ramp is driven over, in degrees
    float run = 30;     // how far before the ramp the truck starts, metres
    float speed = 60;   // km/h at the ramp; below 0 in reverse
    float aside = 0;    // metres to the right of the ramp's middle
    bool flat = false;  // the keys begin as soon as it has its speed
    std::vector<Keys> keys = {};
    // Degrees to keep by feel once the keys are through: the nose above level with W and S, and how far it leans to the
    // right with A and D.
    std::optional<float> nose = {}, lean = {};
    float seconds = 9;  // after the take-off; the stunt ends earlier if the truck stands on its wheels

    // Each field as name=value. Keys are "WD0.5,S,A2": held for so many seconds, one after the other; `times` repeats them.
    static Stunt Read(const std::vector<std::string>& words);
};

struct StuntOutcome {
    std::set<std::string> tricks;  // names of the tricks that scored
    bool stands = false;
};

// Drives the player's truck with the keyboard alone.
engine::Task<StuntOutcome> Perform(Stunt);

}  // namespace game
