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
        const void* owner;  // identifies the sign from one frame to the next
        Kind kind;
        engine::Vec3 place;
        engine::Vec2 size;  // metres
        float middle = 0;   // how far the sign's middle is above its place, metres
    };

    // Call it once a frame for each visible sign. Returns how many metres below its place the sign must be drawn, so that it
    // covers no other.
    static float Below(const Sign&, float seconds);
};

}  // namespace game
