// What lies in the content. memory_assets.cpp tells what of it is loaded:
//     GET  /assets/list?q=truck&type=template&limit=50      /assets/types: how many there are of each
//     POST /assets/load {"path":"Body/truck_GreatWhite"}    gives its id. With a type, a listed one or a class, only such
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
    Json::List types;
    for (const auto& [type, count] : counts) types.push_back(Json::Map{{"type", type}, {"count", count}});
    return types;
}

Json ListAssets(const RemoteRequest& request) {
    const std::string wanted = request.Text("q"), type = request.Text("type");
    constexpr int kUsual = 200, kMost = 1000;
    const int limit = request.Int("limit");
    Json::List all;
    for (const std::string& file : Assets::Names("")) {
        if (all.size() == std::size_t(limit < 1 ? kUsual : std::min(limit, kMost))) break;
        const std::string_view extension = ExtensionOf(file);
        if (!ContainsText(file, wanted) || (!type.empty() && extension != type)) continue;
        const std::string path = file.substr(0, file.size() - extension.size() - !extension.empty());
        all.push_back(Json::Map{{"path", path},
                                {"name", path.substr(path.rfind('/') + 1)},
                                {"type", extension},
                                {"ext", "." + std::string(extension)}});
    }
    return all;
}

Json LoadAsset(const RemoteRequest& request) {
    const std::string path = request.Text("path"), type = request.Text("type");
    const bool isListed = std::ranges::any_of(Assets::Names(path + "."), [&](const std::string& file) {
        return ExtensionOf(file) == type && file.size() == path.size() + 1 + type.size();
    });
    Object* const asset = Assets::Load(path, type.empty() || isListed ? RecordOf<Object>() : TypeNamed(type));
    if (!asset) throw ArgumentError("There is no such asset");
    return Json::Map{{"ok", true},
                     {"instanceId", asset->InstanceId()},
                     {"type", RecordOf(*asset).ShortName()},
                     {"name", asset->Name().empty() ? "(unnamed)" : asset->Name()}};
}

const RemoteRoute assets{"GET /assets/list", &ListAssets}, load{"POST /assets/load", &LoadAsset},
    types{"GET /assets/types", &GetAssetTypes};

}  // namespace
}  // namespace game
