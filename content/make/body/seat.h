#pragma once

#include "content/make/body/shape.h"

namespace game::make {

// From where a driver looks ahead.
struct Seat {
    Vec3 eyes;
    bool open = false;  // the driver sits on top of the body, without a cab
};

// The place in the cab from which most of the track is seen. A beast whose head fills the windscreen is ridden.
Seat FindSeat(const Shape&);

float TopOf(const Shape&, float z);  // the height of its back, in the middle

}  // namespace game::make
