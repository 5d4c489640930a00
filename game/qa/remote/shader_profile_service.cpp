// Which shader or material a frame spends its time on: shows only what uses one, group after group, and takes the time.
//     GET  /shader-profile/groups?by=material                    POST /shader-profile/spotlight {"by":"shader","key":"s:Dirt"}
//     POST /shader-profile/start {"by":"shader","secondsPerGroup":3}       those in "keysCsv":"s:Dirt,s:Paint", or else all
//     GET  /shader-profile/result                                POST /shader-profile/cancel        With the "jobId" that start
//                                                                has given, they refuse if another sweep has begun since
#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>
#include <optional>
#include <set>

#include "engine/audio/audio.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/util/random_id.h"
#include "game/qa/remote/game_folders.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kNone = "__null__";

struct Group {
    std::string key, name;
    std::set<int> renderers = {};         // ids of the renderers that use it
    double averageMs = 0, slowestMs = 0;  // slowestMs: only one frame in a hundred is slower
};

// Remembers which renderers were shown, and shows them again when it ends, however the measurement went.
class Shown {
public:
    Shown() {
        for (Renderer* renderer : Find::All<Renderer>())
            if (renderer->Enabled()) all_.emplace_back(renderer);
    }
    Shown(const Shown&) = delete;
    ~Shown() {
        for (const Ref<Renderer>& renderer : all_)
            if (renderer) renderer->SetEnabled(true);
    }
    int Count() const { return int(all_.size()); }
    void Only(const std::set<int>& wanted) const {
        for (const Ref<Renderer>& renderer : all_)
            if (renderer) renderer->SetEnabled(wanted.contains(renderer->InstanceId()));
    }

private:
    std::vector<Ref<Renderer>> all_;
};

// Stops the game and its sound as long as this exists.
class Halt {
public:
    Halt() { Audio::SetPaused(true); }
    Halt(const Halt&) = delete;
    ~Halt() { Audio::SetPaused(soundless_); }

private:
    const bool soundless_ = Audio::Paused();
    const Timescale::TimescaleSource time_ = Timescale::Set(0);
};

struct Sweep {
    std::string id, by;
    std::string state = "none", failure;  // also: profiling, done, cancelled, error
    std::vector<Group> groups;
    Group baseline{"__baseline__", "Baseline (everything visible)"};
    std::size_t current = 0;
    int shown = 0;                             // how many renderers were shown before
    double begun = Time::Real(), seconds = 0;  // how long the measurement took
    Task<> work;
};
Sweep& Current() {
    static Sweep& sweep = *new Sweep;
    return sweep;
}
std::unique_ptr<Shown> spotlight;

// Groups the renderers by what they use. The largest group comes first.
std::vector<Group> GroupsBy(const std::string& by) {
    std::vector<Group> groups;
    const auto add = [&](const Renderer& renderer, std::string key, std::string name) {
        auto group = std::ranges::find(groups, key, &Group::key);
        if (group == groups.end()) group = groups.insert(groups.end(), {std::move(key), std::move(name)});
        group->renderers.insert(renderer.InstanceId());
    };
    for (const Renderer* renderer : Find::All<Renderer>()) {
        const List<Material*> materials = renderer->SharedMaterials();
        for (const Material* material : materials) {
            const Shader* const shader = material ? material->GetShader() : nullptr;
            if (!material) continue;
            if (by == "material") add(*renderer, "m:" + std::to_string(material->InstanceId()), material->Name());
            else if (shader) add(*renderer, "s:" + shader->Name(), shader->Name());
            else add(*renderer, kNone, "(no shader)");
        }
        if (std::ranges::none_of(materials, std::identity())) add(*renderer, kNone, "(no material)");
    }
    std::ranges::sort(groups, std::greater(), [](const Group& group) { return group.renderers.size(); });
    return groups;
}

Task<> Measure(std::shared_ptr<std::pair<double, double>> result, int warmUp, double seconds) {
    using Clock = std::chrono::steady_clock;  // the game's own clock can be stepped
    std::vector<double> frames;
    co_await Frames(warmUp);
    for (double left = seconds; left > 0; left -= frames.back()) {
        const Clock::time_point begun = Clock::now();
        co_await NextFrame();
        frames.push_back(std::max(std::chrono::duration<double>(Clock::now() - begun).count(), 1e-6));
    }
    double sum = 0;
    for (const double frame : frames) sum += frame;
    std::ranges::sort(frames);
    *result = {sum / double(frames.size()) * 1000, frames[std::size_t(std::ceil(double(frames.size()) * 0.99)) - 1] * 1000};
}

Task<> MeasureAll(int warmUp, double seconds, bool pause) {
    const Shown shown;
    std::optional<Halt> halt;
    if (pause) halt.emplace();
    Sweep& sweep = Current();
    sweep.shown = shown.Count();
    const auto result = std::make_shared<std::pair<double, double>>();
    co_await Measure(result, warmUp, seconds);
    std::tie(sweep.baseline.averageMs, sweep.baseline.slowestMs) = *result;
    for (; sweep.current < sweep.groups.size(); sweep.current++) {
        Group& group = sweep.groups[sweep.current];
        shown.Only(group.renderers);
        co_await Measure(result, warmUp, seconds);
        std::tie(group.averageMs, group.slowestMs) = *result;
    }
    sweep.state = "done", sweep.seconds = Time::Real() - sweep.begun;
}

Task<> Run(int warmUp, double seconds, bool pause) {
    try {
        co_await MeasureAll(warmUp, seconds, pause);
    } catch (const std::exception& failure) {
        Current().state = "error", Current().failure = failure.what();
    }
}

Json::Map Describe(const Group& group) {
    return {{"key", group.key}, {"displayName", group.name}, {"rendererCount", int(group.renderers.size())}};
}
Json::Map Measured(const Group& group, double reference) {
    return Describe(group)
        .Set("avgMs", group.averageMs)
        .Set("p99Ms", group.slowestMs)
        .Set("fps", group.averageMs > 0 ? std::round(10'000 / group.averageMs) / 10 : 0)
        .Set("deltaMs", group.averageMs - reference);
}

Json ListGroups(const RemoteRequest& request) {
    constexpr std::size_t kNamed = 3;
    const List<Renderer*> renderers = Find::All<Renderer>();
    Json::List all;
    for (const Group& group : GroupsBy(request.Text("by", "shader"))) {
        Json::List some;
        for (const Renderer* renderer : renderers)
            if (some.size() < kNamed && group.renderers.contains(renderer->InstanceId()))
                some.push_back(renderer->GetObject().Name());
        all.push_back(Describe(group).Set("sampleObjects", std::move(some)));
    }
    return all;
}

// The number if it is above 0, or else what is usual, within these limits.
double Within(double asked, double usual, double least, double most) {
    return std::clamp(asked > 0 ? asked : usual, least, most);
}

Json BeginProfile(const RemoteRequest& request) {
    Sweep& sweep = Current();
    if (sweep.state == "profiling")
        return Json::Map{{"ok", false}, {"error", "A sweep is already running"}, {"jobId", sweep.id}};
    spotlight.reset();
    sweep = Sweep();
    sweep.id = RandomId();
    sweep.state = "profiling";
    sweep.by = request.Text("by", "shader");
    sweep.groups = GroupsBy(sweep.by);
    if (const std::vector<std::string> keys = PrefixesIn(request.Text("keysCsv")); !keys.empty())
        std::erase_if(sweep.groups, [&](const Group& group) { return std::ranges::count(keys, group.key) == 0; });
    sweep.work = Run(int(Within(request.Int("warmupFrames"), 30, 1, 240)),
                     Within(request.Number("secondsPerGroup"), 3, 0.5, 30), request.Flag("pauseGame", true));
    return Json::Map{{"ok", true}, {"jobId", sweep.id}, {"totalGroups", int(sweep.groups.size())}};
}

// Whoever names no sweep means the latest, which is the only one that is kept.
Sweep& Asked(const RemoteRequest& request) {
    if (request.Text("jobId", Current().id) != Current().id) throw ArgumentError("Unknown jobId");
    return Current();
}

Json GetResult(const RemoteRequest& request) {
    const Sweep& sweep = Asked(request);
    Json::Map result{{"ok", sweep.state == "done"}, {"jobId", sweep.id}, {"stage", sweep.state}, {"groupBy", sweep.by}};
    if (sweep.state == "error") result.Set("error", sweep.failure);
    if (sweep.state != "done")
        return result.Set("currentIndex", int(sweep.current))
            .Set("totalGroups", int(sweep.groups.size()))
            .Set("currentName", sweep.current < sweep.groups.size() ? sweep.groups[sweep.current].name : "");
    std::vector<const Group*> dearest;
    for (const Group& group : sweep.groups) dearest.push_back(&group);
    std::ranges::sort(dearest, std::greater(), &Group::averageMs);
    Json::List groups;
    for (const Group* group : dearest) groups.push_back(Measured(*group, sweep.baseline.averageMs));
    return result.Set("durationSec", std::round(sweep.seconds * 100) / 100)
        .Set("baseline", Measured(sweep.baseline, 0).Set("rendererCount", sweep.shown))
        .Set("groups", std::move(groups));
}

Json Cancel(const RemoteRequest& request) {
    Sweep& sweep = Asked(request);
    if (sweep.state != "profiling") return Json::Map{{"ok", true}, {"alreadyStopped", true}};
    sweep.work.Stop();  // stopping it also restores what it had hidden
    sweep.state = "cancelled";
    return Json::Map{{"ok", true}};
}

Json Spotlight(const RemoteRequest& request) {
    if (Current().state == "profiling") throw InvalidOperation("Sweep in progress");
    const std::string key = request.Text("key");
    if (key.empty()) return spotlight.reset(), Json::Map{{"ok", true}, {"spotlight", ""}};
    const std::vector<Group> groups = GroupsBy(request.Text("by", "shader"));
    const auto group = std::ranges::find(groups, key, &Group::key);
    if (group == groups.end()) throw ArgumentError("Unknown group key");
    if (!spotlight) spotlight = std::make_unique<Shown>();
    spotlight->Only(group->renderers);
    return Json::Map{{"ok", true}, {"spotlight", key}};
}

const RemoteRoute groups{"GET /shader-profile/groups", &ListGroups}, start{"POST /shader-profile/start", &BeginProfile},
    result{"GET /shader-profile/result", &GetResult}, status{"GET /shader-profile/status", &GetResult},
    cancel{"POST /shader-profile/cancel", &Cancel}, spot{"POST /shader-profile/spotlight", &Spotlight};

}  // namespace
}  // namespace game
