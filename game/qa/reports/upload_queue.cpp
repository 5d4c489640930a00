#include "game/qa/reports/upload_queue.h"

#include <algorithm>
#include <mutex>
#include <ranges>
#include <set>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/date_time.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/io/json.h"
#include "game/framework/util/random_id.h"

using namespace engine;

namespace game {
namespace {

namespace fs = std::filesystem;

// A report is a file ID.upload.json, and its files are ID_0.bin and so on. Files without the first one are leftovers.
constexpr const char *kManifest = ".upload.json", *kData = ".bin";
// comes before the ID of reports that people wrote, so that masses of errors don't push them out
constexpr const char* kTyped = "typed-";
constexpr std::size_t kMost = 50;
constexpr int kTries = 10;
constexpr double kOldest = 48 * 3600, kFirstPass = 10, kBetween = 60;  // seconds

std::set<Path> onTheirWay;  // files that the main thread is sending, which the queue leaves alone
std::mutex writing;         // held while a report's files are written, but not yet its manifest

struct Waiting {
    Path manifest;
    std::string metadata;
    std::vector<ManagedPendingFile> files;
    int attempts = 1;
    double since = 0;  // Unix seconds
};

std::vector<Path> Manifests() {
    std::vector<Path> all;
    std::error_code failure;
    for (const auto& entry : fs::directory_iterator(SnagwireManagedUploadQueue::QueueDir(), failure))
        if (entry.path().string().ends_with(kManifest)) all.push_back(entry.path());
    std::ranges::sort(all, {}, [](const Path& path) { return Files::WrittenAt(path); });
    return all;
}

std::string IdOf(const Path& file) {
    const std::string name = file.filename().string();
    return name.substr(0, name.find_first_of("._"));
}

void Remove(const Path& manifest) {
    std::error_code failure;
    fs::remove(manifest, failure);
    for (const auto& entry : fs::directory_iterator(manifest.parent_path(), failure))
        if (IdOf(entry.path()) == IdOf(manifest)) fs::remove(entry.path(), failure);
}

void RemoveLeftovers() {
    const std::lock_guard lock(writing);
    std::error_code failure;
    for (const auto& entry : fs::directory_iterator(SnagwireManagedUploadQueue::QueueDir(), failure))
        if (entry.path().extension() == kData &&
            !fs::exists(Files::In(entry.path().parent_path(), IdOf(entry.path()) + kManifest)))
            fs::remove(entry.path(), failure);
}

void Write(const Waiting& report) {
    Json::List list;
    for (std::size_t i = 0; i < report.files.size(); i++) {
        const ManagedPendingFile& file = report.files[i];
        list.push_back(Json::Map{{"field", file.field},
                                 {"filename", file.filename},
                                 {"contentType", file.contentType},
                                 {"requires", file.evidence.empty() ? Json() : Json(file.evidence)},
                                 {"dataPath", IdOf(report.manifest) + "_" + std::to_string(i) + kData}});
    }
    const Json manifest = Json::Map{{"metadata", report.metadata},
                                    {"files", std::move(list)},
                                    {"attempts", report.attempts},
                                    {"retryStartMs", int64_t(report.since * 1000)}};
    Files::Replace(report.manifest, AsBytes(manifest.Serialize()));
}

// Reads a waiting report. Throws if that is impossible.
Waiting Read(const Path& path) {
    const Json::Map manifest = Json::ParseObject(AsText(Files::Read(path).value_or(Bytes())));
    Waiting report{path,
                   manifest.GetString("metadata"),
                   {},
                   manifest.GetInt("attempts"),
                   double(manifest.GetLong("retryStartMs")) / 1000};
    if (report.metadata.empty()) throw Error("It has no metadata");
    const Json::List none, *list = manifest["files"].AsList();
    for (const Json& item : list ? *list : none) {
        const Json::Map* const file = item.AsMap();
        const auto data = file ? Files::Inside(path.parent_path(), file->GetString("dataPath")) : std::nullopt;
        std::optional<Bytes> bytes = data ? Files::Read(*data) : std::nullopt;
        if (bytes)
            report.files.push_back({file->GetString("field", "attachment"), file->GetString("filename", "attachment.bin"),
                                    file->GetString("contentType", "application/octet-stream"), file->GetString("requires"),
                                    *std::move(bytes)});
    }
    return report;
}

void Warn(const std::exception& failure) {
    Log::Warning(std::string("[Snagwire.SnagwireManagedUploadQueue] ") + failure.what());
}

// ---- What a person wrote. It waits longer than what the game noticed by itself, and is never just thrown away

bool IsTyped(std::string_view metadata) {
    try {
        return Json::ParseObject(metadata).GetString("type") == "bug";
    } catch (const FormatError&) {
        return false;
    }
}

void GiveBack(std::string_view metadata) {
    const Json::Map report = Json::ParseObject(metadata);
    const std::string text = report.GetString("description");
    if (SnagwireManagedUploadQueue::giveBack)
        SnagwireManagedUploadQueue::giveBack(text.empty() ? report.GetString("title") : text);
}

// ---- One try

Task<> TryAgain(Path manifest) {
    std::optional<Waiting> report;
    try {
        report = co_await Workers::Run([manifest] { return Read(manifest); });
    } catch (const std::exception& failure) {
        Warn(failure);
    }
    const bool isTyped = report && IsTyped(report->metadata);
    const bool isPast =
        !report || (!isTyped && report->attempts >= kTries) || DateTime::Now().UnixSeconds() - report->since > kOldest;
    UploadEnd end = UploadEnd::Refused;
    if (!isPast) {
        auto files = std::make_shared<const std::vector<ManagedPendingFile>>(report->files);
        end = co_await UploadReport(report->metadata, std::move(files));
    }
    if (end == UploadEnd::Refused && isTyped) GiveBack(report->metadata);
    co_await Workers::Run([end, isTyped, report = std::move(report), manifest]() mutable {
        if (end != UploadEnd::TryLater || (++report->attempts >= kTries && !isTyped)) return Remove(manifest);
        Write(*report);
    });
}

}  // namespace

Path SnagwireManagedUploadQueue::QueueDir() { return Application::Info().persistent / "snagwire_uploads"; }

Task<> SnagwireManagedUploadQueue::Run() {
    co_await Workers::Run(&RemoveLeftovers);
    co_await RealSeconds(kFirstPass);
    while (true) {
        for (const Path& manifest : co_await Workers::Run(&Manifests)) {
            if (onTheirWay.contains(manifest)) continue;
            try {
                co_await TryAgain(manifest);
            } catch (const std::exception& failure) {  // one failed report must not stop the others
                Warn(failure);
            }
        }
        co_await RealSeconds(kBetween);
    }
}

Task<> SnagwireManagedUploadQueue::Send(std::string metadata, ReportFiles files, std::function<void()> kept) {
    std::optional<Path> waiting;
    try {
        waiting = co_await Enqueue(metadata, files);
        onTheirWay.insert(*waiting);
        if (kept) kept();
    } catch (const std::exception& failure) {  // the disk is full, but the service may still take the report
        Warn(failure);
    }
    const UploadEnd end = co_await UploadReport(metadata, files);
    if (!waiting) co_return;
    onTheirWay.erase(*waiting);
    if (end == UploadEnd::Refused && IsTyped(metadata)) GiveBack(metadata);
    if (end != UploadEnd::TryLater) co_await Workers::Run([waiting] { Remove(*waiting); });
}

Task<Path> SnagwireManagedUploadQueue::Enqueue(std::string metadata, ReportFiles files) {
    return Workers::Run([metadata = std::move(metadata), files] {
        const std::lock_guard lock(writing);
        std::vector<Path> old;
        for (const bool typed : {false, true})
            std::ranges::copy_if(Manifests(), std::back_inserter(old),
                                 [&](const Path& path) { return path.filename().string().starts_with(kTyped) == typed; });
        for (const Path& manifest : old | std::views::take(old.size() < kMost ? 0 : old.size() - kMost + 1))
            Remove(manifest);
        const std::string id = (IsTyped(metadata) ? kTyped : "") + RandomId();
        Waiting report{Files::In(QueueDir(), id + kManifest), metadata, {}};
        report.since = DateTime::Now().UnixSeconds();
        for (const ManagedPendingFile& file : *files) {
            if (file.make) continue;  // not kept, since it shows the moment of the report, and would be pointless later
            Files::Replace(Files::In(QueueDir(), id + "_" + std::to_string(report.files.size()) + kData), file.bytes);
            report.files.push_back({file.field, file.filename, file.contentType, file.evidence});
        }
        Write(report);  // written last, since a report counts as soon as it has a manifest
        return report.manifest;
    });
}

}  // namespace game
