#pragma once

#include "engine/scene/behaviour.h"
#include "game/framework/saving/serialization_helper.h"

namespace game {

// On the cube that stands in for a prop that this version of the game does not have. It keeps the prop's data, so that the
// level is saved as it came.
class MissingProp final : public engine::Behaviour {
public:
    PropertyMaps propertyMaps;

    void Keep(const PropertyMaps&);

    static void Describe(engine::Type<MissingProp>&);
};

}  // namespace game
