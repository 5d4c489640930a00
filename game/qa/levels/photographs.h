#pragma once

#include <string>

#include "engine/core/maths.h"
#include "engine/core/task.h"

namespace game {

// At the best quality and without displays, 1280 x 720. The file is a .jpg or a .png.
engine::Task<> PhotographFrom(engine::Vec3 from, engine::Vec3 at, float fieldOfView, std::string file);

}  // namespace game
