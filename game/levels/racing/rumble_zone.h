#pragma once

#include "engine/core/maths.h"

namespace game {

class CarController;

// Where trucks score in a rumble, as far as their drivers need to know. The mode that has such zones is not there yet.
class RumbleZoneData {
public:
    virtual ~RumbleZoneData() = default;

    virtual engine::Vec3 Position() const = 0;
    virtual bool IsInZone(engine::Vec3) const = 0;
    virtual bool IsTruckInZone(const CarController&) const = 0;
};

}  // namespace game
