// Pictures and sounds of the tester's own, to be put into fields by their id:
//     POST /inspector/upload-asset?type=Texture&name=mud  with a PNG, JPEG or WebP as base64       type=AudioClip: WAV, Ogg, FLAC
#include <algorithm>

#include "engine/audio/clip.h"
#include "engine/audio/sound_file.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "game/framework/util/base64.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

Json::Map Answer(const Object& made, const std::string& type) {
    return {{"ok", true}, {"instanceId", made.InstanceId()}, {"type", type}, {"name", made.Name()}};
}

Json UploadAsset(const RemoteRequest& request) {
    std::optional<Bytes> file = FromBase64(request.body);
    if (!file || file->empty()) throw ArgumentError(file ? "empty" : "Invalid base64");
    const std::string type = request.Text("type"), name = request.Text("name", "Uploaded");
    const TypeRecord* const wanted = &TypeNamed(type);
    if (wanted == &RecordOf<Texture>()) {
        const auto image = ReadImage(*file, {.side = std::min(8192, Graphics::Facts().largestTexture)});
        if (!image) throw ArgumentError("failed to decode image");
        const Texture& texture = Texture::Create(name, std::span(&*image, 1));
        return Answer(texture, type).Set("width", image->width).Set("height", image->height);
    }
    if (wanted != &RecordOf<AudioClip>()) throw ArgumentError("unsupported type");
    auto reader = SoundReader::Open(*std::move(file));
    auto sound = reader ? reader->ReadAll() : std::unexpected(reader.error());
    if (!sound) throw ArgumentError(sound.error());
    const AudioClip& clip = AudioClip::From(name, *std::move(sound));
    return Answer(clip, type).Set("sampleRate", clip.Rate()).Set("channels", clip.Channels());
}

const RemoteRoute upload{"POST /inspector/upload-asset", &UploadAsset};

}  // namespace
}  // namespace game
