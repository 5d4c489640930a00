#pragma once

#include "game/replay/director/cutting/direction.h"

namespace game::directing {

// An exchange with its place in time. It is not in the edit yet.
struct Call {
    std::optional<ReplaySound> Sound;  // of one that was recorded
    std::vector<ReplayOverlay> Captions;
    int Subject = -1;          // the truck that it is about
    std::optional<float> At;   // the instant that it is about
    float Start = 0, End = 0;  // of its first line
    bool Kept = true;

    float From() const { return std::min(At.value_or(Start), Start); }
    float To() const { return std::max(At.value_or(End), End); }
};

// A welcome, a word on each highlight, and a farewell. None while the commentary is off, or a seat is empty.
std::vector<Call> Commentate(Direction&);

}  // namespace game::directing
