// Every texture that is loaded:
//     GET  /textures?filter=mud&type=RenderTexture                              /textures/info?id=12
//     GET  /textures/thumbnail?id=12&maxSize=128    a small JPEG                /textures/full?id=12&scale=0.5
//     GET  /textures/references?id=12               who shows it: object_references.cpp
#include <algorithm>
#include <cmath>

#include "engine/render/graphics.h"
#include "engine/types/type.h"
#include "game/framework/util/words.h"
#include "game/qa/remote/pictures.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

constexpr int kLargestThumbnail = 1024;

std::string NameOf(const Texture& texture) { return texture.Name().empty() ? "(unnamed)" : texture.Name(); }

Json::Map Describe(const Texture& texture) {
    static constexpr const char *kSmooth[] = {"None", "Pixels", "Levels"}, *kWraps[] = {"Repeat", "Clamp", "Mirror"};
    return {{"id", texture.InstanceId()},
            {"name", NameOf(texture)},
            {"type", RecordOf(texture).ShortName()},
            {"width", texture.Width()},
            {"height", texture.Height()},
            {"format", FormatName(texture.GetFormat())},
            {"memoryKB", (BytesOf(texture) + 512) / 1024},
            {"filterMode", kSmooth[int(texture.Smoothing())]},
            {"wrapMode", kWraps[int(texture.Wrapping())]},
            {"mipmapCount", texture.Levels()},
            {"isReadable", texture.Readable()}};
}

Json ListTextures(const RemoteRequest& request) {
    const std::string filter = request.Text("filter"), type = request.Text("type");
    Json::List all;
    for (const Texture* const texture : LoadedObjects<Texture>())
        if (ContainsText(NameOf(*texture), filter) &&
            (type.empty() || InCapitals(RecordOf(*texture).ShortName()) == InCapitals(type)))
            all.push_back(Describe(*texture));
    return all;
}

Json GetTextureInfo(const RemoteRequest& request) {
    const Texture& texture = ObjectAs<Texture>(request.Int("id"));
    Json::Map all = Describe(texture).Set("anisoLevel", texture.Anisotropy());
    if (const auto* const target = dynamic_cast<const RenderTexture*>(&texture))
        all.Set("depth", target->Look().depthBits)
            .Set("antiAliasing", target->Look().samples)
            .Set("volumeDepth", 1)
            .Set("useMipMap", target->Look().levels);
    return all;
}

Task<RemoteReply> GetThumbnail(RemoteRequest request) {
    const int most = std::clamp(request.Int("maxSize", 128), 1, kLargestThumbnail);
    co_return co_await AsJpeg(co_await PixelsOf(ObjectAs<Texture>(request.Int("id")), most), request.Int("quality", 75));
}

Task<RemoteReply> GetFullTexture(RemoteRequest request) {
    const Texture& texture = ObjectAs<Texture>(request.Int("id"));
    const double scale = std::clamp(request.Number("scale", 1), 0.0, 1.0);
    const int side = int(std::lround(std::max(texture.Width(), texture.Height()) * scale));
    co_return co_await AsJpeg(co_await PixelsOf(texture, side), request.Int("quality", 85));
}

const RemoteRoute textures{"GET /textures", &ListTextures}, listed{"GET /textures/list", &ListTextures},
    info{"GET /textures/info", &GetTextureInfo}, thumbnail{"GET /textures/thumbnail", &GetThumbnail},
    full{"GET /textures/full", &GetFullTexture};

}  // namespace

int64_t BytesOf(const Texture& texture) {
    int64_t bytes = 0;
    for (int level = 0; level < texture.Levels(); level++)
        bytes += int64_t(std::max(texture.Width() >> level, 1)) * std::max(texture.Height() >> level, 1) *
                 BytesIn(texture.GetFormat());
    return bytes;
}

const char* FormatName(Format format) {
    static constexpr const char* kNames[] = {"Colour", "Data", "R8", "RG8", "RGB565", "Half", "Float"};
    return kNames[int(format)];
}

}  // namespace game
