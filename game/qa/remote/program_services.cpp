// The program and its figures:
//     GET  /device-info     /perf     /perf/history     /perf/methods     /memory/stats     /scenes
//     POST /perf/methods {"enabled":true}
#include <deque>

#include "engine/app/machine.h"
#include "engine/core/lifecycle.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/render/graphics.h"
#include "game/framework/qa/tester_role.h"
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

Json::Map Frame() {
    const double seconds = Time::UnscaledDelta();
    return {{"fps", seconds > 0 ? 1 / seconds : 0}, {"frameTimeMs", seconds * 1000}};
}

struct PerfHistory {
    static constexpr std::size_t kMost = 1800;  // half an hour
    std::deque<Json> samples;
    double next = 0;
    Subscription tick;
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
    history.samples.push_back(Frame()
                                  .Set("tMs", int64_t(Time::Real() * 1000))
                                  .Set("memoryMB", ResidentMegabytes())
                                  .Set("gpuMB", int((card.textureBytes + card.meshBytes) >> 20)));
}
const StartupHook watching{Startup::AfterFirstScene, [] {
                               if (RoleState::IsInternal()) History().tick = Loop::Add(Stage::Update, 1001, &TakeSample);
                               Lifecycle::Unloading.Add([] { History().tick.End(); }).Forget();
                           }};

Json GetMetrics(const RemoteRequest&) {
    const Counters& card = Graphics::LastFrame();
    return Frame()
        .Set("draws", card.draws)
        .Set("triangles", card.triangles)
        .Set("textureMB", card.textureBytes >> 20)
        .Set("meshMB", card.meshBytes >> 20)
        .Set("memoryMB", ResidentMegabytes())
        .Set("availableMB", Machine::AvailableMemory())
        .Set("pressure", SnagwireMemoryGovernor::Name(SnagwireMemoryGovernor::Level()))
        .Set("timeScale", Time::Scale());
}
Json GetHistory(const RemoteRequest&) {
    return Json::Map{{"capacityMs", int(PerfHistory::kMost) * 1000},
                     {"sampleHz", 1},
                     {"samples", Json::List(History().samples.begin(), History().samples.end())}};
}

Task<RemoteReply> GetMethodProfile(RemoteRequest request) {
    co_return RemoteReply("application/json", SnagwireMethodProfiler::SnapshotJson(request.Flag("reset")));
}
Json SetMethodProfile(const RemoteRequest& request) {
    const bool collects = request.Flag("enabled");
    SnagwireMethodProfiler::SetCollecting(collects);
    return Json::Map{{"collecting", collects}};
}

const RemoteRoute device{"GET /device-info", &GetDeviceInfo}, memory{"GET /memory/stats", &GetMemoryStats},
    perf{"GET /perf", &GetMetrics}, history{"GET /perf/history", &GetHistory},
    methods{"GET /perf/methods", &GetMethodProfile}, collect{"POST /perf/methods", &SetMethodProfile};

}  // namespace
}  // namespace game
