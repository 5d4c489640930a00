#pragma once

#include "engine/core/maths.h"

namespace game {

class TruckRoot;
struct BotTarget;

// Drives one truck to where it is wanted: round what stands in the way, slower into bends, back out of corners, and onto its
// wheels again. For bots, and for tours that play as a human.
class BotPilot {
public:
    struct Pedals {
        float throttle = 0, steering = 0;  // steering: -1 is left
        bool brake = false;                // a truck at rest drives backwards
        bool rescue = false;               // the truck lies on its side or is stuck: put it upright, with this heading
        engine::Quat heading = {};
    };
    Pedals Drive(const TruckRoot&, const BotTarget&, float seconds);
    static Pedals Halt(const TruckRoot&);

private:
    float FeelAhead(const TruckRoot&, bool rams);  // degrees to turn away from what is there

    float lying_ = 0, still_ = 0, backing_ = 0, backSteer_ = 1, away_ = 0, untilFeel_ = 0, moved_ = 0;
    int tries_ = 0;
    bool reverses_ = false;
};

}  // namespace game
