#pragma once

#include "engine/core/maths.h"

namespace engine {
class Renderer;
class Transform;
class Values;
}  // namespace engine

// Flat props that lie on top of each other would flicker. Each gets a small depth offset from its position, so that they are
// always drawn in the same order.
namespace game::ZFightingResolver {

// Sets "_ZFightOffset": in `block`, or without one on the renderer itself.
void ApplyOffset(engine::Renderer*, const engine::Transform*, engine::Values* block = nullptr);

float CalculateOffset(engine::Vec3 position);        // 0 to 3
int CountOverlaps(engine::Vec3 position, int hash);  // neighbours at the same height that rank below it; at most 5

}  // namespace game::ZFightingResolver
