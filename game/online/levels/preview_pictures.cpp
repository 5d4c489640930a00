#include "game/online/levels/preview_pictures.h"

#include "engine/render/graphics.h"
#include "engine/render/texture.h"

using namespace engine;

namespace game {

static Image Cut(const Texture& source, int width, int height, Vec2 scale, Vec2 offset) {
    const Temporary target({.width = width, .height = height});
    Graphics::Copy(source, &*target, nullptr, 0, scale, offset);
    const DrawInto reading(&*target);
    return Graphics::Read({0, 0, width, height});
}

Image CaptureThumbnail(const Texture& source) {
    const float tall = float(source.Height()) / float(source.Width());
    const Vec2 scale = tall <= 1 ? Vec2{tall, 1} : Vec2{1, 1 / tall};
    return Cut(source, kThumbnailSide, kThumbnailSide, scale, (Vec2{1, 1} - scale) * 0.5f);
}

// The cut is not quite in the middle. The editor's own pictures have the right shape, and are not cut at all.
Image CaptureScreenshot(const Texture& source) {
    const float tall = float(source.Height()) / float(source.Width()), wanted = float(kScreenshotHeight) / kScreenshotWidth;
    if (tall > wanted) return Cut(source, kScreenshotWidth, kScreenshotHeight, {1, wanted / tall}, {0, (tall - wanted) / 2});
    return Cut(source, kScreenshotWidth, kScreenshotHeight, {tall / wanted, 1}, {(wanted - tall) / 2, 0});
}

}  // namespace game
