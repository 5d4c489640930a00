// What lies in databases. Archives of folders have the same beside the files, in "_databases":
//     GET  /databases/providers                      the kinds that can be read
//     GET  /databases/parse?type=Profile             records of the save store; without a type, how many there are of each
//     GET  /databases/parse?type=Profile&path=...    those of another one, as players send them
#include <algorithm>
#include <map>

#include "engine/app/application.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/data/records/truck_state.h"
#include "game/data/store/record_store.h"
#include "game/qa/remote/databases.h"
#include "game/qa/remote/game_folders.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

struct DatabasePlugin {
    std::string_view providerId, displayName, fileName;
    Json (*parse)(const Path& file, const std::string& type);  // any thread. Without a type: what there is
    std::string (*whole)(const Path& file);
};

// ---- The save store

Json RecordJson(const StoredRecord& record) {
    const TypeRecord& type = TypeNamed(record.type);
    Value value = type.Default();
    detail::ReadBinary(record.data, type, value.Own(), {});
    return Json::Parse(detail::WriteJson(type, value.Data(), false));
}

Json ParseRecords(const Path& file, const std::string& wanted) {
    if (!wanted.empty()) TypeNamed(wanted);
    Json::Map counts;
    Json::List records;
    for (const StoredRecord& record : RecordStore::Export(file.parent_path(), "")) {
        counts.Set(record.type, counts.GetInt(record.type) + 1);
        if (record.type == wanted) records.push_back(RecordJson(record));
    }
    return wanted.empty() ? Json(counts) : Json(records);
}

// All but dents, which say nothing to people and are many.
std::string AllRecords(const Path& file) {
    std::map<std::string, Json::List> all;
    for (const StoredRecord& record : RecordStore::Export(file.parent_path(), RecordStore::NameOf<DamageInfo>()))
        all[record.type].push_back(RecordJson(record));
    return Json(Json::Map::Of(all)).Serialize();
}

constexpr DatabasePlugin kPlugins[] = {{"records", "Save store", RecordStore::kFile, &ParseRecords, &AllRecords}};

// ---- Answers

Json ListProviders(const RemoteRequest&) {
    Json::List all;
    for (const DatabasePlugin& each : kPlugins)
        all.push_back(Json::Map{{"id", each.providerId},
                                {"displayName", each.displayName},
                                {"extensions", Json::List{each.fileName}},
                                {"available", true}});
    return all;
}

Json Parse(const RemoteRequest& request) {
    const std::string provider = request.Text("provider", kPlugins[0].providerId);
    const auto* const plugin = std::ranges::find(kPlugins, provider, &DatabasePlugin::providerId);
    if (plugin == std::end(kPlugins)) throw ArgumentError("No plugin found for provider '" + provider + "'");
    const Path own = Application::Info().persistent / "Database" / "External" / plugin->fileName;
    const Path file = request.Has("path") ? ReadablePath(request) : own;
    if (!std::filesystem::is_regular_file(file)) throw ArgumentError("There is no such file");
    return plugin->parse(file, request.Text("type"));
}

const RemoteRoute providers{"GET /databases/providers", &ListProviders}, parse{"GET /databases/parse", &Parse};

}  // namespace

std::optional<std::string> DatabaseAsText(const Path& file) {
    const auto* const plugin = std::ranges::find(kPlugins, file.filename().string(), &DatabasePlugin::fileName);
    if (plugin == std::end(kPlugins)) return {};
    return plugin->whole(file);
}

}  // namespace game
