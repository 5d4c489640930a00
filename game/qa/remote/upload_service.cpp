// Pictures, sounds and models of the tester's own, to be put into fields by their id. The file as base64:
//     POST /inspector/upload-asset?type=Texture&name=mud      PNG, JPEG or WebP; the same as type=Sprite
//     POST /inspector/upload-asset?type=AudioClip             WAV, Ogg, FLAC
//     POST /inspector/upload-asset?type=Mesh                  Wavefront OBJ
#include <algorithm>

#include "engine/audio/clip.h"
#include "engine/audio/sound_file.h"
#include "engine/net/base64.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "game/qa/remote/obj_file.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

Json::Map Answer(const Object& made, const std::string& type) {
    return {{"ok", true}, {"instanceId", made.InstanceId()}, {"type", type}, {"name", made.Name()}};
}

Texture& MakeTexture(const std::string& name, Span file) {
    const auto image = ReadImage(file, {.side = std::min(8192, Graphics::Facts().largestTexture)});
    if (!image) throw ArgumentError("failed to decode image");
    return Texture::Create(name, std::span(&*image, 1));
}

Json::Map Sized(Json::Map answer, const Texture& texture) {
    return answer.Set("width", texture.Width()).Set("height", texture.Height());
}

Json::Map UploadSprite(const std::string& name, const std::string& type, Span file) {
    Texture& texture = MakeTexture(name, file);
    Sprite& sprite = Sprite::Create(texture, {0, 0, float(texture.Width()), float(texture.Height())});
    sprite.SetName(name);
    return Sized(Answer(sprite, type), texture);
}

// A WAV file says at its beginning how long it is; programs that cannot know say the most.
bool IsCutOff(Span file) {
    const std::string_view text = AsText(file);
    if (!text.starts_with("RIFF") || text.size() < 8) return false;
    uint32_t claimed = 0;
    for (std::size_t i = 0; i < 4; i++) claimed |= uint32_t(uint8_t(text[4 + i])) << 8 * i;
    return claimed < 0x7fff'0000 && text.size() < std::size_t(claimed) + 8;
}

Json::Map UploadSound(const std::string& name, const std::string& type, Bytes file) {
    if (IsCutOff(file)) throw ArgumentError("The sound is cut off");
    auto reader = SoundReader::Open(std::move(file));
    auto sound = reader ? reader->ReadAll() : std::unexpected(reader.error());
    if (!sound) throw ArgumentError(sound.error());
    const AudioClip& clip = AudioClip::From(name, *std::move(sound));
    return Answer(clip, type).Set("sampleRate", clip.Rate()).Set("channels", clip.Channels());
}

Json::Map UploadMesh(const std::string& name, const std::string& type, Span file) {
    Mesh& mesh = Mesh::Create(name, ReadObj(AsText(file)));
    if (mesh.Data().normals.empty()) mesh.RecalculateNormals();
    return Answer(mesh, type).Set("triangleCount", int64_t(mesh.Data().indices.size() / 3));
}

Json UploadAsset(const RemoteRequest& request) {
    std::optional<Bytes> file = FromBase64(request.body);
    if (!file || file->empty()) throw ArgumentError(file ? "empty" : "Invalid base64");
    const std::string type = request.Text("type"), name = request.Text("name", "Uploaded");
    const TypeRecord* const wanted = &TypeNamed(type);
    if (wanted == &RecordOf<Texture>()) {
        const Texture& texture = MakeTexture(name, *file);
        return Sized(Answer(texture, type), texture);
    }
    if (wanted == &RecordOf<Sprite>()) return UploadSprite(name, type, *file);
    if (wanted == &RecordOf<AudioClip>()) return UploadSound(name, type, *std::move(file));
    if (wanted == &RecordOf<Mesh>()) return UploadMesh(name, type, *file);
    throw ArgumentError("unsupported type");
}

const RemoteRoute upload{"POST /inspector/upload-asset", &UploadAsset};

}  // namespace
}  // namespace game
