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
    std::vector<Solid::Use> parts;  // of each triangle
    std::vector<float> openness;    // of each corner
    float texelsAMetre = 0;
};

// `texture`: its side in texels; 0: it needs none. Kinds of the surface are those of Solid::Use.
Skin MakeSkin(const Surface&, const Shape&, int texture);

// Where nothing lies, the nearest paint runs on: textures are drawn smaller, too.
engine::Image Bake(const Skin&, const Shape&, std::span<const Paint>, int texture);

}  // namespace game::make
