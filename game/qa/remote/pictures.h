#pragma once

#include "engine/core/task.h"
#include "engine/render/image.h"
#include "engine/render/render_texture.h"
#include "game/qa/remote/remote_route.h"

namespace engine {
class Camera;
}

// Pictures for testers, read from the graphics card while frames go on. Each function throws if there is no picture.
namespace game {

// Takes a picture with the camera, even if it is disabled: in the screen's proportions, or in another size.
engine::Task<engine::Image> PictureOf(engine::Camera&, int height);
engine::Task<engine::Image> PictureOf(engine::Camera&, engine::TargetLook);

engine::Task<engine::Image> PixelsOf(const engine::Texture&, int most);  // `most`: limit for the longer side, in pixels
int64_t BytesOf(const engine::Texture&);                                 // the memory that it takes on the graphics card
const char* FormatName(engine::Format);
engine::Task<RemoteReply> AsJpeg(engine::Image, int quality);

}  // namespace game
