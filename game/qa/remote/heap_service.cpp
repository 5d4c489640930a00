// What the program's memory is made of:
//     GET /memory/snapshot        our objects by class, with their blocks on the heap, and how many came since the last one
//     POST /memory/snapshot       the same with each object, the largest resources and the moment, kept as a file
//     GET  /memory/status         how far the last of these is
//     GET  /memory/list           those that are kept, the newest first
//     GET  /memory/download?name=...&offset=0&length=1048576        POST /memory/delete {"name":...}
// A program in C++ keeps no list of who refers to whom, so there is none here. /memory/stats names the largest resources.
#include <malloc.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/date_time.h"
#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/core/object.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/net/base64.h"
#include "engine/scene/component.h"
#include "engine/types/type.h"
#include "game/framework/core/version.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/util/random_id.h"
#include "game/qa/profiler/memory_map.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {
namespace {

namespace fs = std::filesystem;

struct Sum {
    int count = 0;
    int64_t bytes = 0;
};

// Only the memory block of the object itself. Other objects that it points to are counted on their own.
int64_t BytesOf(Object& object) { return int64_t(malloc_usable_size(dynamic_cast<void*>(&object))); }

Json::Map TakeSnapshot() {
    static std::map<std::string, Sum, std::less<>>& before = *new std::map<std::string, Sum, std::less<>>;
    std::map<std::string, Sum, std::less<>> now;
    for (Object* const object : Object::All()) {
        Sum& sum = now[std::string(RecordOf(*object).ShortName())];
        sum.count++, sum.bytes += BytesOf(*object);
    }
    std::vector<std::pair<std::string, Sum>> sorted(now.begin(), now.end());
    std::ranges::sort(sorted, std::greater(), [](const auto& each) { return each.second.bytes; });
    Json::List classes;
    for (const auto& [name, sum] : sorted)
        classes.push_back(Json::Map{
            {"class", name}, {"count", sum.count}, {"bytes", sum.bytes}, {"more", sum.count - before[name].count}});
    before = std::move(now);

    const struct mallinfo2 heap = mallinfo2();
    return {{"classes", std::move(classes)},
            {"heap", Json::Map{{"used", int64_t(heap.uordblks)},
                               {"free", int64_t(heap.fordblks)},
                               {"mapped", int64_t(heap.hblkhd)},
                               {"mappedBlocks", int64_t(heap.hblks)},
                               {"freeBlocks", int64_t(heap.ordblks)},
                               {"couldBeGivenBack", int64_t(heap.keepcost)}}}};
}

Json GetSnapshot(const RemoteRequest&) { return TakeSnapshot(); }

// ---- Those that are kept

constexpr std::size_t ExistingSnapshotBudgetCount = 6;
constexpr int64_t ExistingSnapshotBudgetBytes = int64_t(2) << 30;
constexpr const char* kEnding = ".snap";

Path Folder() { return Application::Info().persistent / "snagwire_snapshots"; }

std::vector<Path> Kept() {
    std::vector<Path> all;
    std::error_code failure;
    for (const auto& entry : fs::directory_iterator(Folder(), failure))
        if (entry.path().extension() == kEnding) all.push_back(entry.path());
    std::ranges::sort(all, std::greater());  // names begin with the time, so this puts the newest first
    return all;
}

Path Named(const RemoteRequest& request) {
    const std::string name = request.Text("name");
    if (!Files::IsPlainName(name) || !name.ends_with(kEnding)) throw ArgumentError("Path outside snapshot directory");
    Path file = Files::In(Folder(), name);
    if (!fs::exists(file)) throw ArgumentError("File not found");
    return file;
}

Json::Map Everything() {
    Json::List objects;
    for (Object* const object : Object::All())
        objects.push_back(Json::Map{{"id", object->InstanceId()},
                                    {"class", RecordOf(*object).ShortName()},
                                    // a component's name is that of its object, which some don't have yet
                                    {"name", dynamic_cast<Component*>(object) ? "" : object->Name()},
                                    {"bytes", BytesOf(*object)}});
    return TakeSnapshot()
        .Set("schemaVersion", 1)
        .Set("capturedAtUtc", DateTime::Now().Text())
        .Set("engineVersion", Version::Application().Full())
        .Set("sessionId", SnagwireRuntime::SessionId())
        .Set("scene", SnagwireRuntime::Scene())
        .Set("resources", GetMemoryMap())
        .Set("objects", std::move(objects));
}

struct {
    std::string state = "idle", name = {}, error = {};  // also: in_progress, done, failed
    double begun = 0;
} snapshot;

Task<RemoteReply> KeepSnapshot(RemoteRequest) {
    if (snapshot.state == "in_progress") throw InvalidOperation("Snapshot already in progress");
    const std::vector<Path> kept = Kept();
    int64_t bytes = 0;
    for (const Path& file : kept) bytes += int64_t(fs::file_size(file));
    if (kept.size() >= ExistingSnapshotBudgetCount || bytes >= ExistingSnapshotBudgetBytes)
        throw InvalidOperation(
            "Snapshot storage budget reached (6 captures or 2 GB). Download and delete previous or "
            "interrupted captures before starting another.");
    std::string time = DateTime::Now().Text().substr(0, 23);
    std::ranges::replace(time, ':', '-');
    const Path file = Files::In(Folder(), "memory_" + time + "_" + RandomId() + kEnding);
    snapshot = {"in_progress", file.filename().string(), "", Time::Real()};
    try {
        co_await Workers::Run([file, all = Everything()] { Files::Replace(file, AsBytes(Json(all).Serialize())); });
    } catch (const std::exception& failure) {
        snapshot.state = "failed", snapshot.error = failure.what();
        throw;
    }
    snapshot.state = "done";
    Log::Info("[Snagwire.MemorySnapshotService] Memory snapshot complete: " + file.string());
    co_return Json::Map{{"ok", true}, {"name", file.filename().string()}, {"sizeKB", int64_t(fs::file_size(file) >> 10)}};
}

Json::Map Describe(const Path& file) {
    return {{"name", file.filename().string()},
            {"state", "done"},
            {"sizeKB", int64_t(fs::file_size(file) >> 10)},
            {"created", Files::WrittenAt(file).Text()}};
}

Json GetStatus(const RemoteRequest&) {
    if (snapshot.state == "done" && fs::exists(Files::In(Folder(), snapshot.name)))
        return Describe(Files::In(Folder(), snapshot.name));
    Json::Map status{{"state", snapshot.state}};
    if (snapshot.state == "in_progress") status.Set("elapsed", Time::Real() - snapshot.begun);
    if (snapshot.state == "failed") status.Set("error", snapshot.error);
    return status;
}

Json ListSnapshots(const RemoteRequest&) {
    Json::List all;
    for (const Path& file : Kept()) all.push_back(Describe(file));
    return all;
}

Json DeleteSnapshot(const RemoteRequest& request) {
    fs::remove(Named(request));
    return Json::Map{{"ok", true}};
}

Json ReadChunk(const RemoteRequest& request) {
    constexpr int kUsual = 1 << 20, kMost = 4 << 20;
    const Path file = Named(request);
    const auto size = int64_t(fs::file_size(file));
    const int64_t offset = std::clamp(int64_t(request.Number("offset")), int64_t(0), size);
    const int length = request.Int("length");
    Bytes bytes(std::size_t(std::min<int64_t>(length < 1 ? kUsual : std::min(length, kMost), size - offset)));
    std::ifstream stream(file, std::ios::binary);
    stream.seekg(offset);
    stream.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size()));
    bytes.resize(std::size_t(stream.gcount()));
    const auto end = offset + int64_t(bytes.size());
    return Json::Map{{"ok", true},   {"offset", offset},   {"length", int64_t(bytes.size())},
                     {"size", size}, {"eof", end >= size}, {"content", ToBase64(bytes)}};
}

const RemoteRoute look{"GET /memory/snapshot", &GetSnapshot}, keep{"POST /memory/snapshot", &KeepSnapshot},
    status{"GET /memory/status", &GetStatus}, list{"GET /memory/list", &ListSnapshots},
    remove_{"POST /memory/delete", &DeleteSnapshot}, download{"GET /memory/download", &ReadChunk};

}  // namespace
}  // namespace game
