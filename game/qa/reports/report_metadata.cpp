#include "game/qa/reports/report_metadata.h"

#include <sys/utsname.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <set>

#include "engine/app/application.h"
#include "engine/app/machine.h"
#include "engine/core/date_time.h"
#include "engine/render/graphics.h"
#include "game/framework/core/version.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/reports/data_usage.h"
#include "game/qa/reports/short_text.h"
#include "game/qa/reports/system_info.h"
#include "game/qa/reports/video_ring.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kLongestTitle = 80;

// Leaves out empty texts and objects.
void Put(Json::Map& metadata, const char* key, Json value) {
    const std::string* const text = value.AsText();
    const Json::Map* const map = value.AsMap();
    if (value.IsNull() || (text && text->empty()) || (map && map->IsEmpty())) return;
    metadata.Set(key, std::move(value));
}

void PutTexts(Json::Map& metadata, const SnagwireReport& report) {
    if (IsErrorType(report.type)) {
        metadata.Set("errorMessage", report.title.empty() ? "Exception" : report.title);
        Put(metadata, "stackTrace", report.description);
        return Put(metadata, "title", report.title);
    }
    std::string title = report.title.empty() ? FirstLetters(report.description, kLongestTitle) : report.title;
    if (title.empty()) title = report.type == "feedback" ? "Feedback" : "Bug report";
    metadata.Set("title", std::move(title));
    Put(metadata, "description", report.description);
}

// The region in the system's settings, such as "DE" in "de_DE.UTF-8".
std::string RegionName() {
    for (const char* setting : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* const value = std::getenv(setting); value && *value) {
            const std::string_view locale(value);
            const std::size_t at = locale.find('_');
            return at == locale.npos ? "" : std::string(locale.substr(at + 1, 2));
        }
    return "";
}

Json::Map AppBlock(const Json::Map& notes) {
    const AppInfo& app = Application::Info();
    Json::Map block{{"version", notes.GetString("version", app.version)},
                    {"bundleId", app.identifier},
                    {"sdkVersion", SnagwireHttp::kVersion},
                    {"engineVersion", Version::Application().Full()},
                    {"build", notes.GetString("build", Version::Application().Full())},
                    {"buildHash", notes.GetString("buildHash")},
                    {"buildBuiltAt", notes.GetString("buildBuiltAt")},
                    {"scene", notes.GetString("scene")}};
    std::error_code failure;
    const std::filesystem::space_info disk = std::filesystem::space(app.persistent, failure);
    if (!failure) block.Set("diskFreeMB", disk.available >> 20).Set("diskTotalMB", disk.capacity >> 20);
    const DataUsage usage = DataUsage::Now();
    if (usage.all >= 0) block.Set("appDataMB", usage.all).Set("sdkDataMB", usage.testers);
    utsname system{};
    uname(&system);
    block.Set("uptime", notes["uptime"]).Set("abi", system.machine).Set("scriptingBackend", "native");
    block.Set("developmentBuild", app.development);
    Put(block, "region", RegionName());
    return block;
}

// Who sends the report, so that support can address them by name.
Json::Map ReporterBlock(const Json::Map& notes) {
    const Json::List* const accounts = notes["accounts"].AsList();
    const Json::Map* const first = accounts && !accounts->empty() ? accounts->front().AsMap() : nullptr;
    const Json::Map account = first ? *first : Json::Map();
    return {{"role", RoleState::Name()},
            {"provider", account.GetString("provider")},
            {"id", notes.GetString("userId")},
            {"email", account.GetString("email")},
            {"name", account.GetString("username")}};
}

Json::List EvidenceOf(std::span<const ManagedPendingFile> files) {
    std::set<std::string> known;
    Json::List list;
    for (const ManagedPendingFile& file : files)
        if (!file.evidence.empty() && known.insert(file.evidence).second) list.push_back(file.evidence);
    return list;
}

}  // namespace

bool IsErrorType(std::string_view type) {
    static constexpr std::string_view kTypes[] = {"anr", "crash", "native", "gpu_hang", "exception", "broken_shader"};
    return std::ranges::find(kTypes, type) != std::end(kTypes);
}
bool GoesAtOnce(std::string_view type) {
    static constexpr std::string_view kTypes[] = {"bug", "bug_report", "error", "error_report"};
    return std::ranges::find(kTypes, type) != std::end(kTypes);
}

Json::Map BuildMetadata(const SnagwireReport& report, const Json::Map& notes, std::span<const ManagedPendingFile> files,
                        std::span<const AttachmentStatus> statuses) {
    const AppInfo& app = Application::Info();
    const MachineFacts& machine = Machine::Facts();
    Json::Map metadata{{"type", report.type}};
    PutTexts(metadata, report);
    Put(metadata, "platform", app.platform);
    Put(metadata, "buildVersion", notes.GetString("version", app.version));
    Put(metadata, "buildId", app.identifier);
    metadata.Set("device", Json::Map{{"model", machine.model},
                                     {"os", machine.system},
                                     {"platform", app.platform},
                                     {"gpu", Graphics::Facts().name},
                                     {"deviceId", SnagwireHttp::DeviceId()}});
    metadata.Set("app", AppBlock(notes));
    metadata.Set("deviceId", SnagwireHttp::DeviceId());
    Put(metadata, "deviceName", machine.model);
    Put(metadata, "osVersion", machine.system);
    for (const char* key :
         {"sessionId", "scene", "userId", "linkedSessionId", "linkedSessionTags", "accounts", "clockOffsetMs"})
        Put(metadata, key, notes[key]);
    const Json::Map reporter = ReporterBlock(notes);
    Put(metadata, "reporterEmail", reporter["email"]);
    Put(metadata, "reporterName", reporter["name"]);
    metadata.Set("reporter", reporter);
    metadata.Set("clientTimestampMs",
                 notes.Has("crashedAt") ? notes["crashedAt"] : Json(int64_t(DateTime::Now().UnixSeconds() * 1000)));
    Put(metadata, "systemInfo", CaptureSystemInfo());

    Json::Map tags = notes["tags"].AsMap() ? *notes["tags"].AsMap() : Json::Map();
    for (const auto& [key, value] : report.extra) tags.Set(key, value);
    Put(metadata, "tags", tags);
    Put(metadata, "breadcrumbs", notes["breadcrumbs"]);
    if (std::ranges::count(files, "video", &ManagedPendingFile::field))
        Put(metadata, "videoMeta", SnagwireVideoRing::Meta());
    metadata.Set("attachmentsAvailable", EvidenceOf(files));
    if (!statuses.empty()) {
        Json::List list;
        for (const auto& [name, reason] : statuses) list.push_back(Json::Map{{"name", name}, {"reason", reason}});
        metadata.Set("attachmentStatuses", std::move(list));
    }
    return metadata;
}

}  // namespace game
