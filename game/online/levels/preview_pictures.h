#pragma once

#include "engine/render/image.h"

namespace engine {
class Texture;
}

// The pictures that go to the store with a level or a pack of props, cut out of a picture of any size. Main thread.
namespace game {

inline constexpr int kThumbnailSide = 512, kScreenshotWidth = 1066, kScreenshotHeight = 600;

engine::Image CaptureThumbnail(const engine::Texture&);
engine::Image CaptureScreenshot(const engine::Texture&);

}  // namespace game
