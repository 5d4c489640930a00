// What lies in the content, and what of it holds memory:
//     GET  /assets/list?q=truck&type=template&limit=50      names of files      /assets/types: how many there are of each
//     POST /assets/load {"path":"Body/truck_GreatWhite"}    gives its id
//     GET  /memory/assets                       loaded textures, the largest first
#include <algorithm>
#include <map>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

std::string_view ExtensionOf(std::string_view file) { return file.substr(std::min(file.rfind('.') + 1, file.size())); }

Json GetAssetTypes(const RemoteRequest&) {
    std::map<std::string, int, std::less<>> counts;
    for (const std::string& name : Assets::Names("")) counts[std::string(ExtensionOf(name))]++;
    return Json::Map::Of(counts);
}

Json ListAssets(const RemoteRequest& request) {
    const std::string wanted = request.Text("q"), type = request.Text("type");
    const std::size_t limit = std::size_t(std::clamp(request.Int("limit", 200), 0, 10'000));
    Json::List names;
    for (const std::string& name : Assets::Names("")) {
        if (names.size() == limit) break;
        if (ContainsText(name, wanted) && (type.empty() || ExtensionOf(name) == type)) names.push_back(name);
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

const RemoteRoute assets{"GET /assets/list", &ListAssets}, load{"POST /assets/load", &LoadAsset},
    types{"GET /assets/types", &GetAssetTypes}, memory{"GET /memory/assets", &ListTextures};

}  // namespace
}  // namespace game
