// What is on the screen, and what cameras see:
//     GET  /capture?scale=0.5&quality=75        a JPEG of the screen; with id=12 of what that camera sees. /cameras lists them
#include <algorithm>
#include <cmath>

#include "engine/core/threads.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "game/qa/remote/pictures.h"
#include "game/qa/remote/scene_camera.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

Task<RemoteReply> Capture(RemoteRequest request) {
    const double scale = std::clamp(request.Number("scale", 0.5), 0.01, 2.0);
    const int quality = request.Int("quality", 75);
    const int height = std::max(1, int(std::lround(Graphics::Picture().Height() * scale)));
    if (!request.Has("id")) co_return co_await AsJpeg(co_await Graphics::Capture(height), quality);

    co_return co_await AsJpeg(co_await PictureOf(ObjectAs<Camera>(request.Int("id")), height), quality);
}

Json GetCameras(const RemoteRequest&) {
    Json::List all;
    for (const Camera* camera : Camera::All())
        all.push_back(Json::Map{{"name", camera->Name()},
                                {"depth", camera->Order()},
                                {"enabled", camera->Enabled()},
                                {"instanceId", camera->InstanceId()}});
    return all;
}

const RemoteRoute capture{"GET /capture", &Capture}, cameras{"GET /cameras", &GetCameras};

// The texture is only needed until the first wait, and may be destroyed then.
Task<Image> Read(const Texture& texture) {
    Image image{texture.Width(), texture.Height(), Format::Colour,
                Bytes(std::size_t(texture.Width()) * std::size_t(texture.Height()) * 4)};
    const Readback reading = Graphics::ReadLater(texture, Format::Colour, image.bytes);
    if (!co_await reading.Arrived()) throw Error("Capture failed");
    co_return image;
}

}  // namespace

Task<Image> PictureOf(Camera& camera, int height) {
    const RenderTexture& screen = Graphics::Picture();
    const float aspect =
        &camera == SceneCamera::Active() ? SceneCamera::Aspect() : float(screen.Width()) / float(screen.Height());
    return PictureOf(camera, {.width = int(std::lround(float(height) * aspect)), .height = height, .depthBits = 24});
}

Task<Image> PictureOf(Camera& camera, TargetLook look) {
    const Temporary picture(look);
    RenderTexture* const before = camera.Target();
    camera.SetTarget(&*picture);
    camera.Draw();
    camera.SetTarget(before);
    co_return co_await Read(*picture);
}

Task<Image> PixelsOf(const Texture& texture, int most) {
    const int longer = std::max(texture.Width(), texture.Height());
    if (longer <= most) co_return co_await Read(texture);
    const auto side = [&](int full) { return std::max(1, int(std::lround(double(full) * std::max(most, 1) / longer))); };
    const Temporary small({.width = side(texture.Width()), .height = side(texture.Height())});
    Graphics::Copy(texture, &*small);
    co_return co_await Read(*small);
}

Task<RemoteReply> AsJpeg(Image image, int quality) {
    const Bytes jpeg =
        co_await Workers::Run([image = std::move(image), quality] { return WriteJpeg(image, std::clamp(quality, 1, 100)); });
    co_return RemoteReply("image/jpeg", std::string(AsText(jpeg)));
}

}  // namespace game
