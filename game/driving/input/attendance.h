#pragma once

#include "engine/core/time.h"
#include "game/driving/input/pedals.h"

namespace game {

// Whether somebody drives. Held keys can throw a truck from ramp to ramp for a whole run, and so can the others' bumpers with
// no key held at all, so tricks count only for whoever does something.
class Attendance {
public:
    void Begin() { movedAt_ = engine::Time::Now(); }  // as if the driver had just done something

    // Call it in each step. A jump that began while somebody drove counts to its landing. `flies`: the truck touches nothing.
    bool Counts(const Pedals&, bool flies);

private:
    Pedals held_;  // as they were when they last moved
    double movedAt_ = engine::Time::Now();
    bool tookOffDriven_ = true;
};

}  // namespace game
