// How things are painted. Changes hold for everything that shares the material, until the game ends:
//     GET  /materials      /materials/properties?id=12        /materials/shaders        /materials/users?id=12
//     POST /materials/set-property?id=12&name=_Color {"value":{"r":1,"g":0,"b":0,"a":1}}       /materials/set-shader?id=12&shader=Glow
//     POST /materials/copy-from?fromId=12&toId=13             /materials/render-queue?id=12&queue=3000
//     POST /materials/set-keyword?id=12&keyword=_EMISSION&enabled=true                        /materials/reset-defaults?id=12
//     POST /materials/upload-texture?id=12&property=_MainTex  with a PNG, JPEG or WebP as base64
#include <algorithm>

#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/framework/util/base64.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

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
    const auto all = PropertiesOf(material);
    const std::string name = request.Text("property", "_MainTex");
    const auto info = std::ranges::find(all, name, [](const PropertyInfo& i) { return i.property.Name(); });
    if (info == all.end() || info->kind != ShaderKind::Texture) throw ArgumentError("The shader has no such texture");
    const std::optional<Bytes> file = FromBase64(request.body);
    if (!file || file->empty()) throw ArgumentError("empty upload");
    const std::optional<Image> image = ReadImage(*file, {.side = std::min(8192, Graphics::Facts().largestTexture)});
    if (!image) throw ArgumentError("failed to decode image");
    const Texture& texture = Texture::Create(request.Text("name", "uploaded"), std::span(&*image, 1));
    material.Set(info->property, &texture);
    return Json::Map{{"ok", true}, {"id", texture.InstanceId()}, {"width", image->width}, {"height", image->height}};
}

// The objects that a material, or a texture in one, is seen on.
Json ListUsers(const RemoteRequest& request) {
    const int id = request.Int("id");
    const auto holds = [id](const Material* material) {
        if (!material || material->InstanceId() == id) return material != nullptr;
        return material->GetShader() && std::ranges::any_of(PropertiesOf(*material), [&](const PropertyInfo& info) {
                   const Texture* const texture =
                       info.kind == ShaderKind::Texture ? material->Get<const Texture*>(info.property) : nullptr;
                   return texture && texture->InstanceId() == id;
               });
    };
    Json::List all;
    for (const Renderer* const renderer : Find::All<Renderer>(Inactive::Include))
        if (std::ranges::any_of(renderer->SharedMaterials(), holds))
            all.push_back(
                Json::Map{{"instanceId", renderer->GetObject().InstanceId()}, {"name", renderer->GetObject().Name()}});
    return all;
}

const RemoteRoute materials{"GET /materials", &ListMaterials}, properties{"GET /materials/properties", &GetProperties},
    setProperty{"POST /materials/set-property", &SetProperty}, shaders{"GET /materials/shaders", &ListShaders},
    setShader{"POST /materials/set-shader", &SetShader}, copy{"POST /materials/copy-from", &CopyMaterial},
    queue{"POST /materials/render-queue", &SetQueue}, keyword{"POST /materials/set-keyword", &SetKeyword},
    defaults{"POST /materials/reset-defaults", &ResetToDefaults}, upload{"POST /materials/upload-texture", &UploadTexture},
    users{"GET /materials/users", &ListUsers};

}  // namespace
}  // namespace game
