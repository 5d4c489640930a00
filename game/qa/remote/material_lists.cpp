// What materials look like, and who has them:
//     GET  /materials?filter=paint      with their textures, and the objects that they are seen on
//     GET  /materials/properties?id=12                    its values and keywords     /materials/textures?id=12
//     GET  /materials/thumbnail?id=12&size=256&shape=cube a JPEG of it on a sphere, cube, cylinder, capsule, plane or quad
//     GET  /materials/texture?id=12&property=_BumpMap     a texture of it as PNG, the main one if no property is named
//     GET  /materials/users?id=12                         who has the material, or the texture of this id
//     GET  /materials/shaders
#include <algorithm>
#include <map>

#include "engine/core/threads.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/qa/remote/material_preview.h"
#include "game/qa/remote/materials.h"
#include "game/qa/remote/pictures.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

constexpr int kLargestThumbnail = 1024;

const Texture* TextureIn(const Material& material, const PropertyInfo& info) {
    return info.kind == ShaderKind::Texture ? material.Get<const Texture*>(info.property) : nullptr;
}

// ---- All of them

std::map<const Material*, Json::List> NamesOfUsers() {
    std::map<const Material*, Json::List> users;
    for (const Renderer* const renderer : Find::All<Renderer>(Inactive::Include))
        for (const Material* const material : renderer->SharedMaterials()) {
            Json::List& names = users[material];
            if (const Json name = renderer->GetObject().Name(); std::ranges::find(names, name) == names.end())
                names.push_back(name);
        }
    return users;
}

Json ListMaterials(const RemoteRequest& request) {
    static const Property kColour{"_Color"};
    const std::string filter = request.Text("filter");
    const auto users = NamesOfUsers();
    Json::List all;
    for (const Material* const material : LoadedObjects<Material>()) {
        if (!ContainsText(material->Name(), filter)) continue;
        const Shader* const shader = material->GetShader();
        Json::Map entry{{"id", material->InstanceId()},
                        {"name", material->Name()},
                        {"shader", shader ? shader->Name() : ""},
                        {"renderQueue", material->Queue()}};
        Json::List textures;
        for (const PropertyInfo& info : shader ? shader->Properties() : std::span<const PropertyInfo>())
            if (const Texture* const texture = TextureIn(*material, info); texture && !texture->Name().empty()) {
                if (info.property.Name() == "_MainTex") entry.Set("texture", texture->Name());
                if (const Json name = texture->Name(); std::ranges::find(textures, name) == textures.end())
                    textures.push_back(name);
            }
        if (!textures.empty()) entry.Set("textures", std::move(textures));
        if (const auto found = users.find(material); found != users.end()) entry.Set("gameObjects", found->second);
        if (material->Has(kColour)) entry.Set("color", "#" + material->Get<Colour>(kColour).Hex(true));
        all.push_back(std::move(entry));
    }
    return all;
}

Json ListShaders(const RemoteRequest&) {
    std::vector<std::string> names;
    for (const Shader* const shader : LoadedObjects<Shader>()) names.push_back(shader->Name());
    std::ranges::sort(names);
    const auto twice = std::ranges::unique(names);
    names.erase(twice.begin(), twice.end());
    return Json::List(names.begin(), names.end());
}

// ---- One of them

template <class T> Json Now(const Material& material, Property property) { return JsonOf(Value(material.Get<T>(property))); }

Json DescribeTexture(const Texture& texture) {
    return Json::Map{
        {"id", texture.InstanceId()}, {"name", texture.Name()}, {"width", texture.Width()}, {"height", texture.Height()}};
}

Json ValueNow(const Material& material, const PropertyInfo& info) {
    switch (info.kind) {
        case ShaderKind::Int: return Now<int>(material, info.property);
        case ShaderKind::Float: return Now<float>(material, info.property);
        case ShaderKind::Colour: return Now<Colour>(material, info.property);
        case ShaderKind::Texture: return TextureIn(material, info) ? DescribeTexture(*TextureIn(material, info)) : Json();
        default: return Now<Vec4>(material, info.property);
    }
}

Json DescribeProperty(const Material& material, const PropertyInfo& info) {
    Json::Map entry{{"name", info.property.Name()},
                    {"label", info.label},
                    {"hidden", false},
                    {"type", KindOf(info)},
                    {"value", ValueNow(material, info)}};
    if (info.low != info.high) entry.Set("min", info.low).Set("max", info.high);
    if (info.kind == ShaderKind::Texture) {
        const Vec4 place = material.Get(Property{std::string(info.property.Name()) + "_ST"}, Vec4{1, 1, 0, 0});
        entry.Set("scale", Json::Map{{"x", place.x}, {"y", place.y}})
            .Set("offset", Json::Map{{"x", place.z}, {"y", place.w}});
    }
    return entry;
}

// The keywords that its shader declares, and any others that are switched on.
Json KeywordsOf(const Material& material) {
    const auto names = [](const Object& object, const char* member) {
        return *RecordOf(object).Find(member, Look::OfObject | Look::Public)->Get(object).As<std::vector<std::string>>();
    };
    std::map<std::string, bool> declared;
    for (const std::string& name : names(material, "shaderKeywords")) declared[name] = false;
    for (const std::string& name : names(*material.GetShader(), "keywords")) declared[name] = true;
    Json::List all;
    for (const auto& [name, known] : declared)
        all.push_back(Json::Map{{"name", name}, {"enabled", material.Keyword(name)}, {"declared", known}});
    return all;
}

Json GetProperties(const RemoteRequest& request) {
    const Material& material = ObjectAs<Material>(request.Int("id"));
    Json::List all;
    for (const PropertyInfo& info : PropertiesOf(material)) all.push_back(DescribeProperty(material, info));
    return Json::Map{
        {"id", material.InstanceId()},     {"name", material.Name()},      {"shader", material.GetShader()->Name()},
        {"renderQueue", material.Queue()}, {"properties", std::move(all)}, {"keywords", KeywordsOf(material)}};
}

Json GetTextureProperties(const RemoteRequest& request) {
    const Material& material = ObjectAs<Material>(request.Int("id"));
    Json::List all;
    for (const PropertyInfo& info : PropertiesOf(material))
        if (const Texture* const texture = TextureIn(material, info))
            all.push_back(Json::Map{{"property", info.property.Name()},
                                    {"label", info.label},
                                    {"textureName", texture->Name()},
                                    {"width", texture->Width()},
                                    {"height", texture->Height()}});
    return all;
}

Json ListUsers(const RemoteRequest& request) {
    const int id = request.Int("id");
    const auto holds = [id](const Material* material) {
        if (!material || material->InstanceId() == id) return material != nullptr;
        return material->GetShader() && std::ranges::any_of(PropertiesOf(*material), [&](const PropertyInfo& info) {
                   const Texture* const texture = TextureIn(*material, info);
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

// ---- Pictures

Task<RemoteReply> GetThumbnail(RemoteRequest request) {
    const int size = request.Int("size", 128);
    if (size < 1 || size > kLargestThumbnail) throw ArgumentError("The size is 1 to " + std::to_string(kLargestThumbnail));
    Material& material = ObjectAs<Material>(request.Int("id"));
    Image image = co_await MaterialPreviewRenderer::Render(material, size, request.Text("shape"));
    co_return co_await AsJpeg(std::move(image), request.Int("quality", 80));
}

// The texture of this property; if none is named, the main one, or else the first.
const Texture& TextureOf(const Material& material, const std::string& property) {
    if (!property.empty()) {
        if (const Texture* const texture = TextureIn(material, PropertyOf(material, property))) return *texture;
        throw ArgumentError(property + " has no texture");
    }
    static constexpr std::string_view kMain = "_MainTex";
    const Texture* found = nullptr;
    for (const PropertyInfo& info : PropertiesOf(material))
        if (const Texture* const texture = TextureIn(material, info); texture && (!found || info.property.Name() == kMain))
            found = texture;
    if (!found) throw ArgumentError("The material has no texture");
    return *found;
}

Task<RemoteReply> GetTexture(RemoteRequest request) {
    const Texture& texture = TextureOf(ObjectAs<Material>(request.Int("id")), request.Text("property"));
    Image image = co_await PixelsOf(texture, request.Int("maxSize", 1024));
    const Bytes png = co_await Workers::Run([image = std::move(image)] { return WritePng(image); });
    co_return RemoteReply("image/png", std::string(AsText(png)));
}

const RemoteRoute materials{"GET /materials", &ListMaterials}, listed{"GET /materials/list", &ListMaterials},
    shaders{"GET /materials/shaders", &ListShaders}, properties{"GET /materials/properties", &GetProperties},
    textures{"GET /materials/textures", &GetTextureProperties}, users{"GET /materials/users", &ListUsers},
    thumbnail{"GET /materials/thumbnail", &GetThumbnail}, texture{"GET /materials/texture", &GetTexture};

}  // namespace

std::span<const PropertyInfo> PropertiesOf(const Material& material) {
    if (!material.GetShader()) throw Error("Its shader is gone");
    return material.GetShader()->Properties();
}

std::string_view KindOf(const PropertyInfo& info) {
    static constexpr const char* kKinds[] = {"Int", "Float", "Vector", "Vector", "Vector", "Color", "Matrix", "Texture"};
    return info.low != info.high ? "Range" : kKinds[int(info.kind)];
}

const PropertyInfo& PropertyOf(const Material& material, std::string_view name) {
    for (const PropertyInfo& info : PropertiesOf(material))
        if (info.property.Name() == name) return info;
    throw ArgumentError("shader has no property " + std::string(name));
}

}  // namespace game
