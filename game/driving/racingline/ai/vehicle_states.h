#pragma once

#include <memory>
#include <vector>

#include "game/driving/racingline/ai/control_base.h"

namespace game {

// All ways to drive, for one driver. If several have the same score, the first of them drives.
std::vector<std::unique_ptr<ControlBase>> GetStates(const VehicleStateInfo&);

}  // namespace game
