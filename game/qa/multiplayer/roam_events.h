#pragma once

#include "game/modes/roam/freeroam_events.h"

namespace game {

// The events of the free roam that the player is in. Throws if they aren't in one, so that a tour's step fails.
inline FreeroamEvents& RoamEvents() {
    if (!FreeroamEvents::current) throw engine::Error("The player is not in free roam");
    return *FreeroamEvents::current;
}

}  // namespace game
