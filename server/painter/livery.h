#pragma once

#include "engine/scene/mesh.h"
#include "server/painter/job.h"

namespace game::painter {

// Paints a truck's livery, with the layout of its texture. The alpha channel is the gloss.
engine::Image PaintLivery(const Job&);

engine::MeshData ShellOf(const std::string& body);  // the surface of the body that is painted

}  // namespace game::painter
