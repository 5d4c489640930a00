// What is on the screen, and how it is drawn:
//     GET  /capture?scale=0.5&quality=75        a JPEG of the screen; with id=12 of what that camera sees. /cameras lists them
//     GET  /materials      /materials/properties?id=12        /materials/shaders
//     POST /materials/set-property?id=12&name=_Color {"value":{"r":1,"g":0,"b":0,"a":1}}       /materials/set-shader?id=12&shader=Glow
//     POST /materials/copy-from?fromId=12&toId=13             /materials/render-queue?id=12&queue=3000
//     GET  /textures       /textures/full?id=12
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

// ---- Materials

Json ListMaterials(const RemoteRequest& request) {
    const std::string filter = request.Text("filter");
    Json::List all;
    for (const Material* material : LoadedObjects<Material>())
        if (material->Name().contains(filter))
            all.push_back(Json::Map{{"id", material->InstanceId()},
                                    {"name", material->Name()},
                                    {"shader", material->GetShader() ? material->GetShader()->Name() : ""},
                                    {"renderQueue", material->Queue()}});
    return all;
}

template <class T> Json Now(const Material& material, Property property) { return JsonOf(Value(material.Get<T>(property))); }

Json ValueNow(const Material& material, const PropertyInfo& info) {
    switch (info.kind) {
        case ShaderKind::Int: return Now<int>(material, info.property);
        case ShaderKind::Float: return Now<float>(material, info.property);
        case ShaderKind::Colour: return Now<Colour>(material, info.property);
        case ShaderKind::Texture: return JsonOf(Value(material.Get<const Texture*>(info.property)));
        default: return Now<Vec4>(material, info.property);
    }
}

std::span<const PropertyInfo> PropertiesOf(const Material& material) {
    if (!material.GetShader()) throw Error("Its shader is gone");
    return material.GetShader()->Properties();
}

Json GetProperties(const RemoteRequest& request) {
    static constexpr const char* kKinds[] = {"int", "float", "vector", "vector", "vector", "color", "matrix", "texture"};
    const Material& material = ObjectAs<Material>(request.Int("id"));
    Json::List all;
    for (const PropertyInfo& info : PropertiesOf(material))
        all.push_back(Json::Map{{"name", info.property.Name()},
                                {"label", info.label},
                                {"type", kKinds[int(info.kind)]},
                                {"value", ValueNow(material, info)}});
    return all;
}

template <class T> void Put(Material& material, Property property, const Json& value) {
    material.Set(property, *ValueOf(value, RecordOf<T>(), material.Get<T>(property)).template As<T>());
}

Json SetProperty(const RemoteRequest& request) {
    Material& material = ObjectAs<Material>(request.Int("id"));
    const auto all = PropertiesOf(material);
    const auto info = std::ranges::find(all, request.Text("name"), [](const PropertyInfo& i) { return i.property.Name(); });
    if (info == all.end()) throw ArgumentError("The shader has no such property");
    const Json value = request.Member("value");
    switch (info->kind) {
        case ShaderKind::Int: Put<int>(material, info->property, value); break;
        case ShaderKind::Float: Put<float>(material, info->property, value); break;
        case ShaderKind::Colour: Put<Colour>(material, info->property, value); break;
        case ShaderKind::Texture: {
            const Texture* const texture = &ObjectAs<Texture>(int(value.AsNumber().value_or(0)));
            material.Set(info->property, texture);
            break;
        }
        default: Put<Vec4>(material, info->property, value);
    }
    return Json::Map{{"ok", true}};
}

Json ListShaders(const RemoteRequest&) {
    Json::List names;
    for (const Shader* shader : LoadedObjects<Shader>()) names.push_back(shader->Name());
    return names;
}

Json SetShader(const RemoteRequest& request) {
    for (Shader* shader : LoadedObjects<Shader>())
        if (shader->Name() == request.Text("shader"))
            return ObjectAs<Material>(request.Int("id")).SetShader(*shader), Json::Map{{"ok", true}};
    throw ArgumentError("No loaded shader has that name");
}

Json CopyMaterial(const RemoteRequest& request) {
    const Material& from = ObjectAs<Material>(request.Int("fromId"));
    Material& to = ObjectAs<Material>(request.Int("toId"));
    if (from.GetShader()) to.SetShader(*from.GetShader());
    to.TakeValues(from);
    return Json::Map{{"ok", true}};
}

Json SetQueue(const RemoteRequest& request) {
    ObjectAs<Material>(request.Int("id")).SetQueue(request.Int("queue", -1));
    return Json::Map{{"ok", true}};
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

const RemoteRoute capture{"GET /capture", &Capture}, cameras{"GET /cameras", &GetCameras};
const RemoteRoute materials{"GET /materials", &ListMaterials}, properties{"GET /materials/properties", &GetProperties},
    setProperty{"POST /materials/set-property", &SetProperty}, shaders{"GET /materials/shaders", &ListShaders},
    setShader{"POST /materials/set-shader", &SetShader}, copy{"POST /materials/copy-from", &CopyMaterial},
    queue{"POST /materials/render-queue", &SetQueue};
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
