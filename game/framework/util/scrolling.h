#pragma once

#include "game/framework/names.h"

namespace VYRFramework {

// Where a scroll view comes to rest by itself, along one axis. The speed is in units a second; `deceleration` is the share of
// it that is left after a second. One that never rests is followed for a minute.
float PredictStoppingPosition(float position, float speed, float deceleration);

}  // namespace VYRFramework
