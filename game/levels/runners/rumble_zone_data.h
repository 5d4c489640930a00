#pragma once

#include <vector>

#include "engine/scene/behaviour.h"

namespace game {

class CarController;

// The place in which trucks of a rumble earn points. So far it only holds who is in it; nothing keeps that up to date.
class RumbleZoneData final : public engine::Behaviour {
public:
    std::vector<engine::Ref<CarController>> m_trucksInZone;

    bool IsTruckInZone(const CarController&) const;

    static void Describe(engine::Type<RumbleZoneData>&);
};

}  // namespace game
