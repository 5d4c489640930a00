
#include "game/driving/vehicle/traction_aids.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/tyre_grip.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

void TractionAids::SetTractionControl(bool enabled) {
    tractionControlEnabled_ = enabled;
    for (const Ref<Wheel>& wheel : truck_.allWheels)
        if (wheel) wheel->grip->tractionControlEnabled = enabled;
}

}  // namespace game
