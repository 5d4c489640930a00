#include "game/levels/runners/rumble_zone_data.h"

#include <algorithm>

#include "engine/types/type.h"
#include "game/driving/vehicle/car_controller.h"

namespace game {

bool RumbleZoneData::IsTruckInZone(const CarController& truck) const {
    return std::ranges::any_of(m_trucksInZone, [&](const auto& inside) { return inside.Get() == &truck; });
}

void RumbleZoneData::Describe(engine::Type<RumbleZoneData>& t) { t.Name("RumbleZoneData").Base<Behaviour>(); }

}  // namespace game
