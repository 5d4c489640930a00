#include "game/framework/platform/screenshot.h"

#include <algorithm>

#include "engine/core/error.h"
#include "engine/input/screen.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"

using namespace engine;

namespace game::Screenshot {
namespace {

// Lets a camera draw somewhere else for a while.
class Borrowed {
public:
    Borrowed(Camera& camera, RenderTexture& target) : camera_(camera), own_(camera.Target()) { camera.SetTarget(&target); }
    Borrowed(const Borrowed&) = delete;
    ~Borrowed() { camera_.SetTarget(own_); }

private:
    Camera& camera_;
    RenderTexture* own_;
};

}  // namespace

List<Camera*> GetScreenCameras() {
    List<Camera*> cameras;
    for (Camera* camera : Camera::All())
        if (!camera->Target()) cameras.push_back(camera);
    return cameras;
}

void Capture(std::span<Camera* const> cameras, RenderTexture& target) {
    if (std::ranges::none_of(cameras, std::identity()))
        throw InvalidOperation("No cameras were rendered. An empty enumerable or one yielding only null was specified.");
    const DrawInto active(&target);
    Graphics::Clear(Colour{0, 0, 0, 0});
    for (Camera* camera : cameras) {
        if (!camera) continue;
        const Borrowed borrowed(*camera, target);
        camera->Draw();
    }
}

Task<std::optional<Image>> CaptureAsync(int textureHeight) {
    static int newest = 0;
    const int call = ++newest;
    co_await At(Stage::End);
    const List<Camera*> cameras = GetScreenCameras();
    if (call != newest || cameras.empty()) co_return std::nullopt;

    const int height = std::min(Screen::Height(), textureHeight);
    const int width = RoundToInt(float(Screen::Width()) / float(Screen::Height()) * float(height));
    const Temporary target({.width = width, .height = height, .depthBits = 24});
    Capture(cameras, *target);
    const DrawInto active(&*target);
    Image picture = Graphics::Read({0, 0, width, height});
    for (std::size_t alpha = 3; alpha < picture.bytes.size(); alpha += 4) picture.bytes[alpha] = std::byte{255};
    co_return picture;
}

}  // namespace game::Screenshot
