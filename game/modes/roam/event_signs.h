#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/core/shapes.h"

namespace game {

// Where in the picture stands what events write and point out in the world: clear of the displays, and of each other. A sign
// that finds no such place is hidden, since it would belong to nothing between a truck's wheels or half behind a panel.
struct EventSigns {
    enum class Kind {
        Mark,  // makes way only for panels, because it points at something
        Text,  // makes way for marks, too, and for texts that were there before
    };
    struct Sign {
        const void* owner;  // identifies the sign from one frame to the next
        Kind kind;
        engine::Vec3 place;
        engine::Vec2 size;  // metres
        float middle = 0;   // how far the sign's middle is above its place, metres
        float room = 0;     // how far it can be lowered until it touches what it belongs to, metres
    };
    struct Spot {
        float below = 0;  // how many metres below its place the sign must be drawn
        float shown = 1;  // from 0, hidden, to 1
    };

    // What the displays cover: shares of the picture, from its upper left corner
    static inline std::vector<engine::Rect> panels;

    // Call it once a frame for each visible sign.
    static Spot Find(const Sign&, float seconds);
};

}  // namespace game
