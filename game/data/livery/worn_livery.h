#pragma once

#include <string>

#include "engine/scene/behaviour.h"

namespace game {

// What a truck body says of the paint that it wears. It is saved with the truck. ZOZizizaData, on a higher floor, shows it.
class WornLivery : public engine::Behaviour {
public:
    std::string eventObjectId;    // what generated it; empty: none
    std::string liveryTruckName;  // that the player gave with it

    static void Describe(engine::Type<WornLivery>&);
};

}  // namespace game
