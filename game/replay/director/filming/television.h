#pragma once

#include <optional>
#include <vector>

#include "game/replay/director/filming/arena.h"

namespace game::directing {

struct FilmSet;

// The mode that shows a run from the stands, from one after the other. It knows the whole run: whoever has the picture sees the
// truck, and where all stands lose it for long, as in woods, a drone flies along.
class Television {
public:
    struct Shot {
        float end;   // end of the shot, in the recording's time
        Vec3 place;  // for a drone, relative to the truck
        bool flies;
        int32_t number;  // the shot's number, which changes with each cut
    };

    const Shot& At(const FilmSet&, float t, int truck);

private:
    struct Segment {
        int number, truck;
        std::vector<Shot> shots;
    };
    std::vector<Segment> known_;  // the last few shots, since cameras also ask about slightly earlier times
};

}  // namespace game::directing
