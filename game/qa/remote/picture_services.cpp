// What is on the screen, and the pictures that it is made of:
//     GET  /capture?scale=0.5&quality=75        a JPEG of the screen; with id=12 of what that camera sees. /cameras lists them
//     GET  /textures       /textures/full?id=12       /textures/thumbnail?id=12&maxSize=128
#include <algorithm>
#include <cmath>

#include "engine/core/threads.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/render_texture.h"
#include "engine/types/type.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/scene_camera.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

// ---- Stills

Task<RemoteReply> AsJpeg(Image image, int quality) {
    const Bytes jpeg =
        co_await Workers::Run([image = std::move(image), quality] { return WriteJpeg(image, std::clamp(quality, 1, 100)); });
    co_return RemoteReply("image/jpeg", std::string(AsText(jpeg)));
}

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

// ---- Textures

Json ListTextures(const RemoteRequest& request) {
    Json::List all;
    for (const Texture* texture : LoadedObjects<Texture>())
        if (texture->Name().contains(request.Text("filter")))
            all.push_back(Json::Map{{"id", texture->InstanceId()},
                                    {"name", texture->Name()},
                                    {"type", RecordOf(*texture).ShortName()},
                                    {"width", texture->Width()},
                                    {"height", texture->Height()}});
    return all;
}

Task<RemoteReply> GetTexture(RemoteRequest request) {
    const Texture& texture = ObjectAs<Texture>(request.Int("id"));
    Image image{texture.Width(), texture.Height(), Format::Colour,
                Bytes(std::size_t(texture.Width()) * std::size_t(texture.Height()) * 4)};
    const Readback reading = Graphics::ReadLater(texture, Format::Colour, image.bytes);
    if (!co_await reading.Arrived()) throw Error("Failed to capture texture");
    co_return co_await AsJpeg(std::move(image), request.Int("quality", 85));
}

// Its longer side has that many pixels, or fewer.
Task<RemoteReply> GetThumbnail(RemoteRequest request) {
    const Texture& texture = ObjectAs<Texture>(request.Int("id"));
    const float most = float(std::clamp(request.Int("maxSize", 128), 1, 1024));
    const float scale = std::min(1.f, most / float(std::max({texture.Width(), texture.Height(), 1})));
    const auto side = [&](int full) { return std::max(1, int(float(full) * scale)); };
    const Temporary small({.width = side(texture.Width()), .height = side(texture.Height())});
    Graphics::Copy(texture, &*small);
    Image image{small->Width(), small->Height(), Format::Colour, Bytes(std::size_t(small->Width() * small->Height() * 4))};
    const Readback reading = Graphics::ReadLater(*small, Format::Colour, image.bytes);
    if (!co_await reading.Arrived()) throw Error("Failed to generate thumbnail");
    co_return co_await AsJpeg(std::move(image), request.Int("quality", 75));
}

const RemoteRoute thumbnail{"GET /textures/thumbnail", &GetThumbnail};
const RemoteRoute capture{"GET /capture", &Capture}, cameras{"GET /cameras", &GetCameras};
const RemoteRoute textures{"GET /textures", &ListTextures}, full{"GET /textures/full", &GetTexture};

}  // namespace

Task<Image> PictureOf(Camera& camera, int height) {
    const Temporary picture(
        {.width = height * Graphics::Picture().Width() / Graphics::Picture().Height(), .height = height, .depthBits = 24});
    RenderTexture* const before = camera.Target();
    camera.SetTarget(&*picture);
    camera.Draw();
    camera.SetTarget(before);
    Image image{picture->Width(), picture->Height(), Format::Colour,
                Bytes(std::size_t(picture->Width() * picture->Height() * 4))};
    const Readback reading = Graphics::ReadLater(*picture, Format::Colour, image.bytes);
    if (!co_await reading.Arrived()) throw Error("Capture failed");
    co_return image;
}

}  // namespace game
