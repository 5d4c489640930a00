#pragma once

#include "game/replay/director/cutting/direction.h"

namespace game::directing {

// A dialogue of the commentators with its start time. It isn't part of the edit yet.
struct Call {
    std::optional<ReplaySound> sound;  // its recording, if there is one
    std::vector<ReplayOverlay> captions;
    int subject = -1;          // the truck that the commentators speak of
    std::optional<float> at;   // the moment that they speak of
    float start = 0, end = 0;  // start and end of its first line
    bool kept = true;

    float From() const { return std::min(at.value_or(start), start); }
    float To() const { return std::max(at.value_or(end), end); }
};

// A welcome, a word on each highlight, and a farewell. None if a seat is empty.
std::vector<Call> Commentate(Direction&);

}  // namespace game::directing
