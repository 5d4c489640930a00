#pragma once

#include <cstdint>
#include <string_view>

#include "engine/core/colour.h"

namespace game {

// How a participant or a thing of an event is shown: one colour in the world, on the map and in documents.
enum class EventRole : uint8_t { Neutral, You, Leader, It, Enemy, Ally, TeamA, TeamB, Objective, Danger, Safe };

namespace EventPalette {

inline constexpr engine::Colour kHazardYellow{255 / 255.f, 191 / 255.f, 19 / 255.f},
    kKrbRed{214 / 255.f, 40 / 255.f, 40 / 255.f}, kBurntOrange{230 / 255.f, 102 / 255.f, 26 / 255.f},
    kSteelGrey{140 / 255.f, 150 / 255.f, 159 / 255.f}, kOlive{122 / 255.f, 140 / 255.f, 50 / 255.f},
    kNavy{60 / 255.f, 110 / 255.f, 200 / 255.f};

engine::Colour Of(EventRole);
std::string_view UssClass(EventRole);  // like "role--teama"

}  // namespace EventPalette
}  // namespace game
