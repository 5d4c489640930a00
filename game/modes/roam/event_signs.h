#pragma once

#include "engine/core/maths.h"

namespace game {

// Where in the picture stands what events write and point out in the world: clear of the displays, and of each other.
struct EventSigns {
    enum class Kind {
        Mark,  // stays where it is, because it points at something
        Text,  // makes way for marks, and for texts that were there before
    };
    struct Sign {
        const void* owner;  // by whom it is known from frame to frame
        Kind kind;
        engine::Vec3 place;
        engine::Vec2 size;  // metres
        float middle = 0;   // how far above the place: metres
    };

    // For each sign that is seen, once a frame: how many metres below its place it must be drawn.
    static float Below(const Sign&, float seconds);
};

}  // namespace game
