#pragma once

#include "engine/core/lifecycle.h"

namespace game {

// Frames go on for a while after the player has quit, as long as one of these lives: for what must still be sent.
struct KeepsProgram {
    KeepsProgram() { engine::Lifecycle::closing++; }
    ~KeepsProgram() { engine::Lifecycle::closing--; }
    KeepsProgram(const KeepsProgram&) = delete;
};

}  // namespace game
