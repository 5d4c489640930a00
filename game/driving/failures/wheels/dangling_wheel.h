#pragma once

#include "game/driving/failures/undo.h"

namespace game {

class DamageController;

// Tears a wheel off, but leaves it hanging from its axle for a few more knocks. Nothing for one that is off already.
// The controller's repair puts the wheel back; what this gives takes back the rest.
Undo TearOffDangling(DamageController&, int corner);

}  // namespace game
