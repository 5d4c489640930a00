#pragma once

#include <span>
#include <vector>

#include "engine/scene/mesh.h"
#include "server/painter/face.h"
#include "server/painter/region.h"

namespace game::painter {

// A rectangle on one face of a body, for what shall be laid there. In metres.
struct Region {
    Face face = Face::Sides;
    engine::Vec2 middle{0, 0.5f};   // as PlaceOn gives it
    engine::Vec2 room{0.9f, 0.9f};  // its width and height as one reads
};

// The region that is marked on a square texture. Small marks elsewhere are ignored. If nothing is marked, it is the usual
// place.
Region RegionOf(const std::vector<float>& mask, const engine::MeshData& shell);

// Where a player has led the brush. Its width alone would tell less: it also touches what lies beside that place on the
// texture, which may be the other end of the truck.
Region RegionOf(std::span<const Stroke>, const engine::Image& panels, const engine::MeshData& shell);

// Adds to the marks what lies near them within `size` around the region's middle: a picture shows whole, however roughly its
// place was marked.
void MarkAll(const Region&, engine::Vec2 size, const engine::MeshData& shell, std::vector<float>& mask);

}  // namespace game::painter
