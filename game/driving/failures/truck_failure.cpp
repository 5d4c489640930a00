#include "game/driving/failures/truck_failure.h"

namespace game {

std::vector<std::unique_ptr<ITruckFailureModule>> MakeFailureModules() { return {}; }

}  // namespace game
