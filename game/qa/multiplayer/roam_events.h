#pragma once

#include "game/modes/roam/freeroam_events.h"

namespace game {

// Those of free roam, where the player is. A tour's step fails elsewhere.
inline FreeroamEvents& RoamEvents() {
    if (!FreeroamEvents::current) throw engine::Error("The player is not in free roam");
    return *FreeroamEvents::current;
}

}  // namespace game
