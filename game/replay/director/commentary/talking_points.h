#pragma once

#include "game/replay/director/commentary/tags.h"
#include "game/replay/director/cutting/direction.h"

namespace game::directing {

struct Highlight {
    float time;  // the earliest time at which the commentators may speak of it
    float at;    // the instant itself, which must be on camera
    float score;
    directing::Tags tags;
    int subject;
    int rank;  // 1 notable, 2 big, 3 the climax
};

// The three things that are most worth a word, far enough apart and no two alike. Sorted by time.
std::vector<Highlight> Highlights(const Direction&);

}  // namespace game::directing
