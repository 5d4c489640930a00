#pragma once

#include "engine/core/colour.h"
#include "engine/physics/query.h"

namespace engine {
class Transform;
}

// Oil on the ground. It outlasts leak, repair and truck; of all trucks together the newest MaxDecals are kept.
namespace game::OilDeposits {

inline constexpr int MaxDecals = 192;

void SpawnSplat(const engine::Hit& ground, float size);
engine::SceneObject* SpawnPuddle(const engine::Hit& ground);  // a square of one metre, to be scaled. nullptr: no material

// Makes a ripple, one metre across, on a puddle. The caller owns it.
engine::SceneObject& CreateDripRipple(const engine::Transform& puddle);
void SetColour(engine::SceneObject& deposit, engine::Colour);

}  // namespace game::OilDeposits
