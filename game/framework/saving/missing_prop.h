#pragma once

#include "engine/scene/behaviour.h"
#include "game/framework/saving/serialization_helper.h"

namespace game {

// On the cube that takes the place of a prop that this version of the game doesn't have. It keeps the prop's data, so that
// the level can be saved without loss.
class MissingProp final : public engine::Behaviour {
public:
    PropertyMaps propertyMaps;

    void Keep(const PropertyMaps&);

    static void Describe(engine::Type<MissingProp>&);
};

}  // namespace game
