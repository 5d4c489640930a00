#pragma once

#include "engine/core/task.h"
#include "engine/render/image.h"
#include "engine/render/render_texture.h"
#include "game/qa/remote/remote_route.h"

namespace engine {
class Camera;
}

// Pictures for testers, read from the graphics card while frames go on. Each throws when it cannot be had.
namespace game {

// What a camera sees now, also while it is disabled: as wide as the screen, or of another shape.
engine::Task<engine::Image> PictureOf(engine::Camera&, int height);
engine::Task<engine::Image> PictureOf(engine::Camera&, engine::TargetLook);

engine::Task<engine::Image> PixelsOf(const engine::Texture&, int most);  // so many pixels along its longer side, or fewer
int64_t BytesOf(const engine::Texture&);                                 // on the graphics card
const char* FormatName(engine::Format);
engine::Task<RemoteReply> AsJpeg(engine::Image, int quality);

}  // namespace game
