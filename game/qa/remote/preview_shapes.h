#pragma once

#include <string_view>

#include "engine/scene/mesh.h"

namespace game {

// Shapes that show a material: round enough, and with places on textures, which the plain ones of the content lack. About a
// metre across: "sphere", "cube", "cylinder", "capsule", "plane" (ten metres, lying), "quad" (facing -z). Made once.
engine::Mesh& PreviewMesh(std::string_view shape);

}  // namespace game
