#pragma once

#include "engine/core/random.h"
#include "engine/core/time.h"

namespace game {

// For events that happen now and then: counts `seconds` down. At 0 it returns true, and chooses the next time by chance.
inline bool RunsOut(float& seconds, float least, float most) {
    seconds -= engine::Time::Delta();
    if (seconds > 0) return false;
    seconds = engine::Random::Shared().Range(least, most);
    return true;
}

}  // namespace game
