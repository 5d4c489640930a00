#pragma once

#include "engine/core/random.h"
#include "engine/core/time.h"

namespace game {

// For what happens now and then: counts seconds down. True when they are over; they then begin anew, by chance.
inline bool RunsOut(float& seconds, float least, float most) {
    seconds -= engine::Time::Delta();
    if (seconds > 0) return false;
    seconds = engine::Random::Shared().Range(least, most);
    return true;
}

}  // namespace game
