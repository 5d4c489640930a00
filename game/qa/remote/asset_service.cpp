// What lies in the content, and what of it holds memory:
//     GET  /assets/list?q=truck&limit=50        names of files        POST /assets/load {"path":"Body/truck_GreatWhite"}
//     GET  /memory/assets                       loaded textures, the largest first
//     GET  /textures/references?id=12           which materials show it, on which objects
#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

Json ListAssets(const RemoteRequest& request) {
    const std::string wanted = request.Text("q");
    const std::size_t limit = std::size_t(std::clamp(request.Int("limit", 200), 0, 10'000));
    Json::List names;
    for (const std::string& name : Assets::Names("")) {
        if (names.size() == limit) break;
        if (name.contains(wanted)) names.push_back(name);
    }
    return names;
}

Json LoadAsset(const RemoteRequest& request) {
    const std::string type = request.Text("type");
    Object* const asset = Assets::Load(request.Text("path"), type.empty() ? RecordOf<Object>() : TypeNamed(type));
    if (!asset) throw ArgumentError("There is no such asset");
    return Json::Map{{"id", asset->InstanceId()}, {"name", asset->Name()}, {"type", RecordOf(*asset).ShortName()}};
}

Json ListTextures(const RemoteRequest& request) {
    List<Texture*> all = LoadedObjects<Texture>();
    const auto pixels = [](const Texture* texture) { return int64_t(texture->Width()) * texture->Height(); };
    std::ranges::sort(all, std::greater(), pixels);
    all.resize(std::min(all.size(), std::size_t(std::max(request.Int("limit", 200), 0))));
    Json::List list;
    for (const Texture* texture : all)
        list.push_back(Json::Map{{"id", texture->InstanceId()},
                                 {"name", texture->Name()},
                                 {"pixels", pixels(texture)},
                                 {"path", Assets::PathOf(*texture)}});
    return list;
}

bool Shows(const Material& material, const Texture& texture) {
    if (!material.GetShader()) return false;
    return std::ranges::any_of(material.GetShader()->Properties(), [&](const PropertyInfo& info) {
        return info.kind == ShaderKind::Texture && material.Get<const Texture*>(info.property) == &texture;
    });
}

Json GetReferences(const RemoteRequest& request) {
    const Texture& texture = ObjectAs<Texture>(request.Int("id"));
    Json::List list;
    for (const Renderer* renderer : Find::All<Renderer>(Inactive::Include))
        for (const Material* material : renderer->SharedMaterials())
            if (material && Shows(*material, texture))
                list.push_back(Json::Map{{"materialId", material->InstanceId()},
                                         {"material", material->Name()},
                                         {"instanceId", renderer->GetObject().InstanceId()},
                                         {"gameObject", renderer->GetObject().Name()}});
    return list;
}

const RemoteRoute assets{"GET /assets/list", &ListAssets}, load{"POST /assets/load", &LoadAsset},
    memory{"GET /memory/assets", &ListTextures}, references{"GET /textures/references", &GetReferences};

}  // namespace
}  // namespace game
