#pragma once

#include <string>

#include "engine/core/object.h"
#include "engine/core/task.h"

namespace engine {
class RenderTexture;
}

namespace game::LevelRenderTexture {

// A picture of an arena from its own camera point, as large as the screen. An arena that is not open is loaded for it, out of
// sight, and leaves no trace. Whoever asks destroys the picture. Throws when there is no such arena.
engine::Task<engine::Ref<engine::RenderTexture>> Create(std::string sceneName);

}  // namespace game::LevelRenderTexture
