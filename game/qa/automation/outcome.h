#pragma once

#include "engine/types/value.h"

namespace game {

// What the last step has to give back to the script that asked for it: the element that it has pressed, say. Main thread.
inline engine::Value& Outcome() {
    static auto* const value = new engine::Value;
    return *value;
}

}  // namespace game
