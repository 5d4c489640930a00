#pragma once

#include "game/modes/roam/event_mode.h"

namespace game {

struct StartPlace {
    engine::Vec3 position;
    engine::Quat rotation;
};

// Where one truck of an event begins: on the place that its rules want, or beside it where another stands already. Every peer
// finds the same.
StartPlace StartPlaceOf(const EventModeBase&, const IFreeroamEventContext&, int joinIndex, int joinCount);

}  // namespace game
