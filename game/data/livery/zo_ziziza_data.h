#pragma once

#include <string>

#include "engine/scene/behaviour.h"

namespace game {

// The livery that a truck body wears. So far it only knows which one; nothing is painted.
class ZOZizizaData final : public engine::Behaviour {
public:
    std::string eventObjectId;    // what generated it; empty: none
    std::string liveryTruckName;  // that the player gave with it

    static void Describe(engine::Type<ZOZizizaData>&);
};

}  // namespace game
