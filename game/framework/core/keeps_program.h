#pragma once

#include "engine/core/lifecycle.h"

namespace game {

// As long as one of these exists, the program keeps running for a while after the player has quit, so that data can still be
// sent.
struct KeepsProgram {
    KeepsProgram() { engine::Lifecycle::closing++; }
    ~KeepsProgram() { engine::Lifecycle::closing--; }
    KeepsProgram(const KeepsProgram&) = delete;
};

}  // namespace game
