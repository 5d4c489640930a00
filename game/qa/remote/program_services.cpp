// The program and its figures:
//     GET  /device-info     /perf     /perf/history     /perf/methods     /memory/stats
//     POST /perf/methods {"enabled":true}
#include <fmt/format.h>
#include <malloc.h>

#include <cmath>
#include <deque>
#include <optional>
#include <tuple>

#include "engine/app/machine.h"
#include "engine/core/lifecycle.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/turns.h"
#include "engine/input/screen.h"
#include "engine/render/graphics.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/profiler/frame_figures.h"
#include "game/qa/profiler/memory_governor.h"
#include "game/qa/profiler/memory_map.h"
#include "game/qa/profiler/method_profiler.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/reports/system_info.h"

using namespace engine;

namespace game {
namespace {

// ---- Figures

Json GetDeviceInfo(const RemoteRequest&) { return CaptureSystemInfo(); }
Json GetMemoryStats(const RemoteRequest&) { return GetMemoryMap(); }

// Each sample: milliseconds since the start, frames a second, milliseconds of the frame, memory in use and in all (one figure
// here), collections of garbage (none here), memory of the graphics card; all memory in MB.
struct PerfHistory {
    static constexpr std::size_t kMost = 1800;  // half an hour
    std::deque<Json> samples;
    double next = 0;
    Subscription tick;
    std::optional<FrameFigures> frames;
};
PerfHistory& History() {
    static PerfHistory& history = *new PerfHistory;
    return history;
}

void TakeSample() {
    PerfHistory& history = History();
    if (Time::Unscaled() < history.next) return;
    history.next = Time::Unscaled() + 1;
    if (history.samples.size() == PerfHistory::kMost) history.samples.pop_front();
    const Counters& card = Graphics::LastFrame();
    const double seconds = Time::UnscaledDelta();
    history.samples.push_back(Json::List{int64_t(Time::Real() * 1000), seconds > 0 ? 1 / seconds : 0, seconds * 1000,
                                         ResidentMegabytes(), ResidentMegabytes(), 0,
                                         int((card.textureBytes + card.meshBytes) >> 20)});
}
const StartupHook watching{Startup::AfterFirstScene, [] {
                               PerfHistory& history = History();
                               if (RoleState::IsInternal()) {
                                   history.tick = Loop::Add(Turns::kTesters, &TakeSample);
                                   history.frames.emplace();
                               }
                               Lifecycle::Unloading.Add([&] { history.tick.End(), history.frames.reset(); }).Forget();
                           }};

// The counters with their names and units, for the graphs in a tester's program. "ct" means a number of things.
Json::List CountersNow() {
    const Counters& card = Graphics::LastFrame();
    const struct mallinfo2 heap = mallinfo2();
    const FrameFigures::Frame frame = History().frames ? History().frames->Last() : FrameFigures::Frame();
    constexpr double kMegabyte = 1 << 20;
    const std::tuple<const char*, const char*, double> all[] = {
        {"Heap Used", "MB", double(heap.uordblks + heap.hblkhd) / kMegabyte},
        {"Heap Reserved", "MB", double(heap.arena + heap.hblkhd) / kMegabyte},
        {"Heap Taken/frame", "KB", double(frame.bytes) / 1024},
        {"Total Used", "MB", ResidentMegabytes()},
        {"Textures", "MB", double(card.textureBytes) / kMegabyte},
        {"Meshes", "MB", double(card.meshBytes) / kMegabyte},
        {"Draw Calls", "ct", card.draws},
        {"SetPass", "ct", card.materialChanges},
        {"Triangles", "k", double(card.triangles) / 1000},
        {"Vertices", "k", double(card.corners) / 1000},
        {"Main Thread", "ms", Time::UnscaledDelta() * 1000},
        {"Components", "ms", frame.updateMs},
        {"Physics", "ms", frame.physicsMs}};
    Json::List list;
    for (const auto& [label, unit, value] : all)
        list.push_back(Json::Map{{"label", label}, {"unit", unit}, {"value", std::round(value * 100) / 100}});
    return list;
}

Json GetMetrics(const RemoteRequest&) {
    const Counters& card = Graphics::LastFrame();
    const struct mallinfo2 heap = mallinfo2();
    const Json::Map machine = CaptureSystemInfo();
    const double seconds = Time::Delta();
    const auto megabytes = [](std::size_t bytes) { return double(bytes) / (1 << 20); };
    Json::Map all{{"fps", seconds > 0 ? 1 / seconds : 0},
                  {"frameTime", seconds * 1000},
                  {"frameCount", int64_t(Time::Frame())},
                  {"memory", ResidentMegabytes()},
                  {"monoHeap", megabytes(heap.arena + heap.hblkhd)},
                  {"monoUsed", megabytes(heap.uordblks + heap.hblkhd)},
                  {"gcCount", 0},
                  {"screenRes", fmt::format("{}x{}", Screen::Width(), Screen::Height())}};
    static constexpr std::pair<const char*, const char*> kOfMachine[] = {{"targetFps", "appTargetFrameRate"},
                                                                         {"vsync", "vsyncCount"},
                                                                         {"platform", "appPlatform"},
                                                                         {"engineVersion", "appVersion"},
                                                                         {"graphicsDevice", "graphicsDeviceName"},
                                                                         {"graphicsMemory", "graphicsMemorySize"},
                                                                         {"systemMemory", "systemMemorySize"},
                                                                         {"processorType", "processorType"},
                                                                         {"processorCount", "processorCount"},
                                                                         {"quality", "qualityName"},
                                                                         {"batteryLevel", "batteryLevel"},
                                                                         {"batteryStatus", "batteryStatus"}};
    for (const auto& [name, fact] : kOfMachine) all.Set(name, machine[fact]);
    return std::move(all)
        .Set("draws", card.draws)
        .Set("triangles", card.triangles)
        .Set("textureMB", card.textureBytes >> 20)
        .Set("meshMB", card.meshBytes >> 20)
        .Set("availableMB", Machine::AvailableMemory())
        .Set("pressure", SnagwireMemoryGovernor::Name(SnagwireMemoryGovernor::Level()))
        .Set("timeScale", Time::Scale())
        .Set("counters", CountersNow());
}
Json GetHistory(const RemoteRequest&) {
    return Json::Map{{"capacityMs", int(PerfHistory::kMost) * 1000},
                     {"sampleHz", 1},
                     {"samples", Json::List(History().samples.begin(), History().samples.end())}};
}

Task<RemoteReply> GetMethodProfile(RemoteRequest request) {
    co_return RemoteReply("application/json", SnagwireMethodProfiler::SnapshotJson(request.Flag("reset")));
}
// Switches measuring on or off. Since it costs time, anything that doesn't clearly ask for it switches it off.
Json SetMethodProfile(const RemoteRequest& request) {
    bool collects = request.Flag("enabled");
    try {
        if (!request.body.empty()) collects = Json::ParseObject(request.body).GetBool("enabled", false);
    } catch (const std::exception&) {
        collects = false;
    }
    SnagwireMethodProfiler::SetCollecting(collects);
    return Json::Map{{"collecting", collects}};
}

const RemoteRoute device{"GET /device-info", &GetDeviceInfo}, memory{"GET /memory/stats", &GetMemoryStats},
    perf{"GET /perf", &GetMetrics}, history{"GET /perf/history", &GetHistory},
    methods{"GET /perf/methods", &GetMethodProfile}, collect{"POST /perf/methods", &SetMethodProfile};

}  // namespace
}  // namespace game
