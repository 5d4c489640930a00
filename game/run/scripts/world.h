#pragma once

#include "engine/scene/scene_object.h"

// The level as scripts see it. The members that they can use are declared in the registry only: see the Describe of each.
namespace game {

struct World {
    static void Describe(engine::Type<World>&);
};

struct Zone {
    static void Describe(engine::Type<Zone>&);
};

struct Calc {
    static void Describe(engine::Type<Calc>&);
};

}  // namespace game
