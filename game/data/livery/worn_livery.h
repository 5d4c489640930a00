#pragma once

#include <string>

#include "engine/scene/behaviour.h"

namespace game {

// The paint that a truck body wears, saved with the truck. ZOZizizaData, which knows more of the game, displays it.
class WornLivery : public engine::Behaviour {
public:
    std::string eventObjectId;    // the generated event that the livery came from; empty: none
    std::string liveryTruckName;  // the name that the player gave the truck

    static void Describe(engine::Type<WornLivery>&);
};

}  // namespace game
