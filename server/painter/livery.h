#pragma once

#include "engine/scene/mesh.h"
#include "server/painter/job.h"

namespace game::painter {

// The paint of a truck, laid out like its texture. Opacity is gloss.
engine::Image PaintLivery(const Job&);

engine::MeshData ShellOf(const std::string& body);  // what it lies on

}  // namespace game::painter
