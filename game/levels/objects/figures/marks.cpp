#include "game/levels/objects/figures/marks.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void Helmet::Describe(Type<Helmet>& t) { t.Name("Helmet").Base<Behaviour>(); }

void CharacterJointTail::Describe(Type<CharacterJointTail>& t) { t.Name("CharacterJointTail").Base<Behaviour>(); }

void ColliderMeshGenerator::Describe(Type<ColliderMeshGenerator>& t) { t.Name("ColliderMeshGenerator").Base<Behaviour>(); }

}  // namespace game
