#pragma once

#include "engine/core/task.h"

namespace engine {
class Texture;
}

namespace game {

// Keeps a poster as a file among the player's, and hands it to the desktop. Failures are only logged.
engine::Task<> SharePoster(const engine::Texture&);

}  // namespace game
