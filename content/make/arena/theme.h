#pragma once

#include <string_view>

#include "engine/core/maths.h"

namespace game::make {

// What kind of place an arena is. Pictures are those of content/Ground, scenery are parts of Levels/Props.
struct Theme {
    std::string_view name;
    std::string_view floor[3];  // below, where it is driven on, on edges
    std::string_view land[3];
    float hills;  // metres, around the arena
    int stands;   // sides that have some, the long ones first
    int rows;     // of seats
    bool roofs;
    std::string_view scenery[2];
    int plants;        // of the scenery
    engine::Vec2 sun;  // how high, and from where; degrees
    std::string_view sunColour;
    float sunlight;
    std::string_view sky;    // a material of content/Sky
    std::string_view shade;  // from above, from the sides, from below
    std::string_view fog;    // its colour
    float sight;             // metres
};

const Theme& FindTheme(std::string_view name);  // throws Error

}  // namespace game::make
