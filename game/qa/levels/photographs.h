#pragma once

#include <string>

#include "engine/core/maths.h"
#include "engine/core/task.h"

namespace game {

// At the best quality and without displays, 16:9. The file is a .jpg or a .png.
engine::Task<> PhotographFrom(engine::Vec3 from, engine::Vec3 at, float fieldOfView, std::string file, int width = 1280);

}  // namespace game
