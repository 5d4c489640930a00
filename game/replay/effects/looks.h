#pragma once

#include <string_view>

#include "game/replay/edit/edit_items.h"

namespace game {

// The first is none.
inline constexpr std::string_view LookPresets[] = {"",     "cinematic", "teal_orange", "vivid", "bleach",
                                                   "noir", "vintage",   "desert",      "night", "neon",
                                                   "cold", "warm",      "faded",       "comic"};

// What is done to the colours of a replay.
struct Grade {
    float Exposure = 0;  // stops
    float Contrast = 1, Saturation = 1, Gamma = 1;
    float Temperature = 0, Tint = 0, Bleach = 0, Fade = 0, Comic = 0, Vignette = 0, Grain = 0;
    engine::Colour Shadows = {}, Highlights = {};  // tints; the alpha is their strength

    bool ColourNeutral() const;  // vignette and grain do not count
    bool operator==(const Grade&) const = default;
};

Grade EvaluateLook(const ReplayLook&);  // its preset, with its own changes

}  // namespace game
