// What lies in the content. memory_assets.cpp tells what of it is loaded:
//     GET  /assets/list?q=truck&type=template&limit=50      names of files      /assets/types: how many there are of each
//     POST /assets/load {"path":"Body/truck_GreatWhite"}    gives its id
#include <algorithm>
#include <map>

#include "engine/assets/assets.h"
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

const RemoteRoute assets{"GET /assets/list", &ListAssets}, load{"POST /assets/load", &LoadAsset},
    types{"GET /assets/types", &GetAssetTypes};

}  // namespace
}  // namespace game
