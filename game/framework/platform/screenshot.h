#pragma once

#include <optional>
#include <span>

#include "engine/core/list.h"
#include "engine/core/task.h"
#include "engine/render/image.h"

namespace engine {
class Camera;
class RenderTexture;
}  // namespace engine

// Pictures of what cameras see: without the documents and canvases that lie over it.
namespace game::Screenshot {

engine::List<engine::Camera*> GetScreenCameras();

void Capture(std::span<engine::Camera* const>, engine::RenderTexture& target);  // throws without a camera

// At the end of this frame, no taller than the screen. Nothing: no camera is on, or a newer call took its place.
engine::Task<std::optional<engine::Image>> CaptureAsync(int textureHeight);

}  // namespace game::Screenshot
