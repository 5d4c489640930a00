// What lies in databases. Archives of folders have the same beside the files, in "_databases":
//     GET  /databases/providers                      the kinds that can be read
//     GET  /databases/parse?type=Profile             records of the save store; without a type, how many there are of each
//     GET  /databases/parse?type=Profile&path=...    those of another one, as players send them
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <map>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/threads.h"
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

// The functions give JSON as text, since that keeps numbers of 64 bits exact. They run on any thread.
struct DatabasePlugin {
    std::string_view providerId, displayName, fileName;
    std::string (*parse)(const Path& file, const std::string& type);  // without a type: lists the types
    std::string (*whole)(const Path& file);
};

// ---- The save store

std::string RecordText(const StoredRecord& record) {
    const TypeRecord& type = TypeNamed(record.type);
    Value value = type.Default();
    detail::ReadBinary(record.data, type, value.Own(), {});
    return detail::WriteJson(type, value.Data(), false);
}

// The game's own store is read as it is. Other files may be damaged or made up, so only what can be salvaged of them is
// read.
std::vector<StoredRecord> RecordsIn(const Path& file) {
    const Path own = Application::Info().persistent / "Database" / "External" / RecordStore::kFile;
    return file == own ? RecordStore::Export(file.parent_path(), "") : Salvage(file);
}

std::string ParseRecords(const Path& file, const std::string& wanted) {
    if (!wanted.empty()) TypeNamed(wanted);
    Json::Map counts;
    std::vector<std::string> records;
    for (const StoredRecord& record : RecordsIn(file)) {
        counts.Set(record.type, counts.GetInt(record.type) + 1);
        if (record.type == wanted) records.push_back(RecordText(record));
    }
    return wanted.empty() ? Json(Json::Map{{"ok", true}, {"counts", counts}}).Serialize()
                          : fmt::format(R"({{"ok":true,"records":[{}]}})", fmt::join(records, ","));
}

// All records except dents, which are many and tell people nothing.
std::string AllRecords(const Path& file) {
    std::map<std::string, std::vector<std::string>> all;
    for (const StoredRecord& record : RecordsIn(file))
        if (record.type != RecordStore::NameOf<DamageInfo>()) all[record.type].push_back(RecordText(record));
    std::vector<std::string> types;
    for (const auto& [type, records] : all) types.push_back(fmt::format("\"{}\":[{}]", type, fmt::join(records, ",")));
    return fmt::format("{{{}}}", fmt::join(types, ","));
}

constexpr DatabasePlugin kPlugins[] = {{"records", "Save store", RecordStore::kFile, &ParseRecords, &AllRecords}};

// ---- Answers

Json ListProviders(const RemoteRequest&) {
    Json::List all;
    for (const DatabasePlugin& each : kPlugins)
        all.push_back(Json::Map{{"id", each.providerId},
                                {"displayName", each.displayName},
                                {"extensions", Json::List{each.fileName}},
                                {"directoryBased", false},
                                {"available", true}});
    return all;
}

Task<RemoteReply> Parse(RemoteRequest request) {
    const std::string provider = request.Text("provider", kPlugins[0].providerId);
    const auto* const plugin = std::ranges::find(kPlugins, provider, &DatabasePlugin::providerId);
    if (plugin == std::end(kPlugins)) throw ArgumentError("No plugin found for provider '" + provider + "'");
    const Path own = Files::In(Application::Info().persistent / "Database" / "External", plugin->fileName);
    const Path file = request.Has("path") ? ReadablePath(request) : own;
    if (!std::filesystem::is_regular_file(file)) throw ArgumentError("File not found: " + file.string());
    co_return RemoteReply("application/json", co_await Workers::Run([plugin, file, type = request.Text("type")] {
                              return plugin->parse(file, type);
                          }));
}

const RemoteRoute providers{"GET /databases/providers", &ListProviders}, parse{"GET /databases/parse", &Parse};

}  // namespace

std::optional<std::string> DatabaseAsText(const Path& file) {
    const auto* const plugin = std::ranges::find(kPlugins, file.filename().string(), &DatabasePlugin::fileName);
    if (plugin == std::end(kPlugins)) return {};
    return plugin->whole(file);
}

}  // namespace game
