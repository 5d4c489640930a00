#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/render/image.h"
#include "engine/render/material.h"

namespace game::MaterialPreviewRenderer {

// The material on a "sphere", "cube", "cylinder", "capsule", "plane" or "quad"; any other name means the sphere. A square
// of so many pixels a side.
engine::Task<engine::Image> Render(engine::Material&, int size, std::string shape = {});

}  // namespace game::MaterialPreviewRenderer
