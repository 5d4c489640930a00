#pragma once

#include <string_view>

#include "game/replay/edit/edit_items.h"

namespace game {

// The first one stands for no look.
inline constexpr std::string_view LookPresets[] = {"",     "cinematic", "teal_orange", "vivid", "bleach",
                                                   "noir", "vintage",   "desert",      "night", "neon",
                                                   "cold", "warm",      "faded",       "comic"};

// Colour corrections of a replay.
struct Grade {
    float exposure = 0;  // stops
    float contrast = 1, saturation = 1, gamma = 1;
    float temperature = 0, tint = 0, bleach = 0, fade = 0, comic = 0, vignette = 0, grain = 0;
    engine::Colour shadows = {}, highlights = {};  // tints; the alpha is their strength

    bool ColourNeutral() const;  // vignette and grain do not count
    bool operator==(const Grade&) const = default;
};

Grade EvaluateLook(const ReplayLook&);  // the values of its preset, with the player's changes

}  // namespace game
