#pragma once

#include "engine/scene/behaviour.h"

// Components that only mark objects of templates.
namespace game {

struct Helmet final : engine::Behaviour {
    static void Describe(engine::Type<Helmet>&);
};

struct CharacterJointTail final : engine::Behaviour {
    static void Describe(engine::Type<CharacterJointTail>&);
};

struct ColliderMeshGenerator final : engine::Behaviour {
    static void Describe(engine::Type<ColliderMeshGenerator>&);
};

}  // namespace game
