#pragma once

#include <optional>
#include <string>

#include "engine/core/maths.h"

namespace game {

// Something to press, as a person who tests would name it. Letter case doesn't count.
struct Target {
    std::string text = {};  // what can be read on it, or its name; empty: anything
    std::string path = {};  // a part of the names above it
    int index = 0;          // which of those that fit
};

std::optional<engine::Vec2> Find(const Target&);  // in pixels from the lower left
std::string WhatIsThere();                        // all that could be pressed now, for whoever looked for something else

// A text as it stands on the screen: for "NO" perhaps "No". Without any such text it stays.
std::string AsWritten(const std::string& text);

}  // namespace game
