#pragma once

#include <span>
#include <vector>

#include "engine/scene/mesh.h"
#include "server/painter/face.h"
#include "server/painter/region.h"

namespace game::painter {

// A rectangle on one face of a body, where something is to be painted. In metres.
struct Region {
    Face face = Face::Sides;
    engine::Vec2 middle{0, 0.5f};   // the coordinates from PlaceOn
    engine::Vec2 room{0.9f, 0.9f};  // its width and height for somebody who reads it
};

// The region that is marked on a square texture. Small marks elsewhere are ignored. If nothing is marked, a default region.
Region RegionOf(const std::vector<float>& mask, const engine::MeshData& shell);

// The region along which the player has led the brush. The marked texels alone would be misleading: the brush also touches
// neighbours on the texture, which may be at the other end of the truck.
Region RegionOf(std::span<const Stroke>, const engine::Image& panels, const engine::MeshData& shell);

// Marks everything within `size` around the region's middle, so that a picture is shown whole even if its place was marked
// roughly.
void MarkAll(const Region&, engine::Vec2 size, const engine::MeshData& shell, std::vector<float>& mask);

}  // namespace game::painter
