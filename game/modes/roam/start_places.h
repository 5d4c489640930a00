#pragma once

#include "game/modes/roam/event_mode.h"

namespace game {

struct StartPlace {
    engine::Vec3 position;
    engine::Quat rotation;
};

// Where a truck starts in an event: at the place that the rules give, or beside it if another truck is there already. Every
// peer gets the same result.
StartPlace StartPlaceOf(const EventModeBase&, const IFreeroamEventContext&, int joinIndex, int joinCount);

}  // namespace game
