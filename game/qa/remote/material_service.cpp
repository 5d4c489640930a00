// How things are painted. Changes hold for everything that shares the material, until the game ends:
//     POST /materials/set-property?id=12&name=_Color {"value":{"r":1,"g":0,"b":0,"a":1}}       /materials/set-shader?id=12&shader=Glow
//     POST /materials/set-property?id=12&name=_MainTex {"textureId":14,"scaleX":4,"scaleY":4}  0 takes the texture away
//     POST /materials/copy-from?fromId=12&toId=13             /materials/render-queue?id=12&queue=3000
//     POST /materials/set-keyword?id=12&keyword=_EMISSION&enabled=true                        /materials/reset-defaults?id=12
//     POST /materials/upload-texture?id=12&property=_MainTex  with a PNG, JPEG or WebP as base64
#include <algorithm>

#include "engine/net/base64.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "game/qa/remote/materials.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

template <class T> void Put(Material& material, Property property, const Json& value) {
    material.Set(property, *ValueOf(value, RecordOf<T>(), material.Get<T>(property)).template As<T>());
}

// Where a texture lies: how often it is repeated, and how far it is moved.
void PutPlace(Material& material, Property property, const RemoteRequest& request) {
    const Property place{std::string(property.Name()) + "_ST"};
    const Vec4 now = material.Get(place, Vec4{1, 1, 0, 0});
    const auto part = [&](const char* key, float before) { return float(request.Number(key, before)); };
    material.Set(place, Vec4{part("scaleX", now.x), part("scaleY", now.y), part("offsetX", now.z), part("offsetY", now.w)});
}

// Colours and vectors may also stand in the body itself: {"r":1,"g":0,"b":0}.
Json SetProperty(const RemoteRequest& request) {
    Material& material = ObjectAs<Material>(request.Int("id"));
    const PropertyInfo& info = PropertyOf(material, request.Text("name"));
    const std::string type = request.Text("type", KindOf(info));  // a program may name the type that it expects
    if (type != KindOf(info) && !(type == "Float" && KindOf(info) == "Range"))
        throw ArgumentError("unsupported type " + type + ": it is a " + std::string(KindOf(info)));
    Json value = request.Member("value");
    if (!request.Has("value")) {
        Json::Map parts;
        for (const char* const part : {"r", "g", "b", "a", "x", "y", "z", "w"})
            if (request.Has(part)) parts.Set(part, request.Member(part));
        value = parts.IsEmpty() ? Json::Parse(request.body) : Json(parts);
    }
    switch (info.kind) {
        case ShaderKind::Int: Put<int>(material, info.property, value); break;
        case ShaderKind::Float: Put<float>(material, info.property, value); break;
        case ShaderKind::Colour: Put<Colour>(material, info.property, value); break;
        case ShaderKind::Texture: {
            if (const char* const key = request.Has("textureId") ? "textureId" : "value"; request.Has(key)) {
                const Texture* const texture = request.Int(key) ? &ObjectAs<Texture>(request.Int(key)) : nullptr;
                material.Set(info.property, texture);
            }
            PutPlace(material, info.property, request);
            break;
        }
        default: Put<Vec4>(material, info.property, value);
    }
    return Json::Map{{"ok", true}};
}

Json SetShader(const RemoteRequest& request) {
    Material& material = ObjectAs<Material>(request.Int("id"));
    const std::string name = request.Text("shader");
    if (name.empty()) throw ArgumentError("missing shader name");
    for (Shader* shader : LoadedObjects<Shader>())
        if (shader->Name() == name) return material.SetShader(*shader), Json::Map{{"ok", true}, {"shader", name}};
    throw ArgumentError("shader '" + name + "' not found");
}

Json CopyMaterial(const RemoteRequest& request) {
    const Material& from = ObjectAs<Material>(request.Int("fromId"));
    Material& to = ObjectAs<Material>(request.Int("toId"));
    if (from.GetShader() != to.GetShader()) throw ArgumentError("shader mismatch");
    to.TakeValues(from);
    return Json::Map{{"ok", true}, {"copied", int(PropertiesOf(from).size())}};
}

Json SetQueue(const RemoteRequest& request) {
    ObjectAs<Material>(request.Int("id")).SetQueue(request.Int("queue", -1));
    return Json::Map{{"ok", true}};
}

Json SetKeyword(const RemoteRequest& request) {
    Material& material = ObjectAs<Material>(request.Int("id"));
    if (request.Text("keyword").empty()) throw ArgumentError("Say which keyword");
    material.SetKeyword(request.Text("keyword"), request.Flag("enabled"));
    return Json::Map{{"ok", true}};
}

Json ResetToDefaults(const RemoteRequest& request) {
    Material& material = ObjectAs<Material>(request.Int("id"));
    if (!material.GetShader()) throw Error("Its shader is gone");
    Material& fresh = Material::Create(*material.GetShader());
    material.TakeValues(fresh);
    Destroy(&fresh);
    return Json::Map{{"ok", true}};
}

// The material keeps the texture from then on.
Json UploadTexture(const RemoteRequest& request) {
    Material& material = ObjectAs<Material>(request.Int("id"));
    const PropertyInfo& info = PropertyOf(material, request.Text("property", "_MainTex"));
    if (info.kind != ShaderKind::Texture) throw ArgumentError("That property is no texture");
    const std::optional<Bytes> file = FromBase64(request.body);
    if (!file || file->empty()) throw ArgumentError("empty upload");
    const std::optional<Image> image = ReadImage(*file, {.side = std::min(8192, Graphics::Facts().largestTexture)});
    if (!image) throw ArgumentError("failed to decode image");
    const Texture& texture = Texture::Create(request.Text("name", "Uploaded"), std::span(&*image, 1));
    material.Set(info.property, &texture);
    return Json::Map{{"ok", true},
                     {"instanceId", texture.InstanceId()},
                     {"width", image->width},
                     {"height", image->height},
                     {"name", texture.Name()}};
}

const RemoteRoute setProperty{"POST /materials/set-property", &SetProperty},
    setShader{"POST /materials/set-shader", &SetShader}, copy{"POST /materials/copy-from", &CopyMaterial},
    queue{"POST /materials/render-queue", &SetQueue}, keyword{"POST /materials/set-keyword", &SetKeyword},
    defaults{"POST /materials/reset-defaults", &ResetToDefaults}, upload{"POST /materials/upload-texture", &UploadTexture};

}  // namespace
}  // namespace game
