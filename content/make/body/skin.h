#pragma once

#include <span>

#include "content/make/body/unwrap.h"
#include "content/make/paint/paint.h"
#include "engine/render/image.h"
#include "engine/scene/mesh.h"

namespace game::make {

// A traced surface with normals and texture places, and what its painter must know of each corner.
struct Skin {
    engine::MeshData mesh;
    std::vector<Solid::Use> parts;  // for each triangle, the use of the solid that it belongs to
    std::vector<float> openness;    // for each corner, how much light reaches it: 0 to 1
    float texelsAMetre = 0;
};

// `texture`: its side in texels; 0: it needs none. Kinds of the surface are those of Solid::Use.
Skin MakeSkin(const Surface&, const Shape&, int texture);

// Paints the texture. Texels that no triangle uses get the colour of their nearest neighbours, which would otherwise show
// darker seams when the texture is drawn smaller.
engine::Image Bake(const Skin&, const Shape&, std::span<const Paint>, int texture);

}  // namespace game::make
