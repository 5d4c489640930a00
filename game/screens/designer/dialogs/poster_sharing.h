#pragma once

#include "engine/core/task.h"
#include "engine/render/image.h"

namespace engine {
class Texture;
}

namespace game {

engine::Image PixelsOf(const engine::Texture&);

// Keeps a poster as a file among the player's, and hands it to the desktop. Failures are only logged.
engine::Task<> SharePoster(const engine::Texture&);

}  // namespace game
