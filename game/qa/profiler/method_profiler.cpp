#include "game/qa/profiler/method_profiler.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <climits>
#include <cmath>
#include <deque>
#include <filesystem>
#include <map>
#include <ranges>
#include <source_location>
#include <sstream>
#include <vector>

#include "engine/assets/files.h"
#include "engine/core/loop.h"
#include "engine/core/profiler_scope.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/core/turns.h"
#include "engine/scene/tell.h"
#include "engine/types/type.h"
#include "game/framework/io/json.h"
#include "game/framework/qa/snagwire.h"
#include "game/qa/profiler/allocation_counter.h"

using namespace engine;

namespace game::SnagwireMethodProfiler {
namespace {

using Clock = std::chrono::steady_clock;

constexpr std::size_t kDeepest = 128, kMostTold = 300;
constexpr int kEvents = 32;  // more than a behaviour has
// A method that is called this often and takes less than a microsecond isn't measured for a while, since measuring would
// take longer than the method.
constexpr int kManyCalls = 5000, kMutedWindows = 30;
constexpr double kWorthWatching = 0.001;  // ms

struct Site {
    const TypeRecord* type;  // nullptr for a stage of the frame, or a named stretch of code
    int event;
    const char* stretch = nullptr;  // the stretch's name, if it is one
    std::source_location place = {};
    int64_t total = 0, self = 0, longest = 0;  // cycles of the processor
    int64_t allocations = 0, bytes = 0;        // memory that the method took itself, without what it called
    int calls = 0, muted = 0;
    int frame = -1, frameCalls = 0;  // the last frame in which it was called, and how often
    int64_t frameTotal = 0, frameSelf = 0, frameBytes = 0;
};

struct Call {
    Site* site = nullptr;  // nullptr if the method isn't measured at the moment
    int64_t start = 0, inside = 0;
    int64_t allocated = 0, allocatedInside = 0;
    int64_t bytes = 0, bytesInside = 0;
};

struct Profiler {
    std::vector<std::unique_ptr<std::array<Site, kEvents>>> classes;
    // a hash table by the type's address; its size is a power of two
    std::vector<std::pair<const TypeRecord*, std::array<Site, kEvents>*>> table;
    std::array<Site, int(Stage::End) + 1> stages;
    std::deque<Site> stretches;  // a deque, so that their addresses stay the same
    std::array<Call, kDeepest> calls;
    std::size_t depth = 0;
    int frames = 0;
    std::vector<Site*> inFrame;              // the methods that were called in the present frame
    int64_t frameStart = 0, frameBytes = 0;  // ticks at its start, and the memory that the thread had taken by then
    std::deque<std::string> hitches;
    // the usual frame in ms; seconds when the next slow or hungry one may be reported
    double usual = 0, nextStep = 0, nextHungry = 0;
    Clock::time_point begun;
    int64_t begunTicks = 0;
    std::vector<Subscription> around;
    bool wanted = false;
};
Profiler profiler;

// Counts the processor's cycles: four times as fast as asking a clock, and asked thousands of times a frame.
int64_t Now() { return int64_t(__builtin_readcyclecounter()); }

double MillisecondsOfWindow() { return std::chrono::duration<double, std::milli>(Clock::now() - profiler.begun).count(); }
double MillisecondsOfTick() { return MillisecondsOfWindow() / double(std::max<int64_t>(Now() - profiler.begunTicks, 1)); }

// ---- One call

std::array<Site, kEvents>& SitesOf(const TypeRecord& type) {
    auto& table = profiler.table;
    for (std::size_t at = std::hash<const void*>()(&type) >> 4;; at++) {
        auto& [known, sites] = table[at & (table.size() - 1)];
        if (known == &type) return *sites;
        if (known) continue;
        sites = profiler.classes.emplace_back(std::make_unique<std::array<Site, kEvents>>()).get();
        for (int event = 0; event < kEvents; event++) (*sites)[std::size_t(event)] = {&type, event};
        known = &type;
        return *sites;
    }
}

void Begin(Site& site) {
    if (profiler.depth < kDeepest)
        profiler.calls[profiler.depth] =
            site.muted ? Call() : Call{&site, Now(), 0, allocationsOfThread, 0, allocatedByThread, 0};
    profiler.depth++;
}

void End() {
    if (profiler.depth == 0 || --profiler.depth >= kDeepest) return;
    const Call& call = profiler.calls[profiler.depth];
    if (!call.site) return;  // not measured, so its time counts for its caller
    Site& site = *call.site;
    const int64_t spent = Now() - call.start, allocated = allocationsOfThread - call.allocated,
                  bytes = allocatedByThread - call.bytes;
    site.total += spent;
    site.self += spent - call.inside;
    site.longest = std::max(site.longest, spent);
    if (site.frame != profiler.frames) {
        site.frame = profiler.frames;
        site.frameCalls = 0, site.frameTotal = 0, site.frameSelf = 0, site.frameBytes = 0;
        profiler.inFrame.push_back(&site);
    }
    site.frameCalls++;
    site.frameTotal += spent;
    site.frameSelf += spent - call.inside;
    site.frameBytes += bytes - call.bytesInside;
    site.allocations += allocated - call.allocatedInside;
    site.bytes += bytes - call.bytesInside;
    if (++site.calls == kManyCalls && double(site.self) * MillisecondsOfTick() < kManyCalls * kWorthWatching)
        site.muted = kMutedWindows;
    if (profiler.depth == 0) return;
    profiler.calls[profiler.depth - 1].inside += spent;
    profiler.calls[profiler.depth - 1].allocatedInside += allocated;
    profiler.calls[profiler.depth - 1].bytesInside += bytes;
}

void EnterEvent(const Behaviour& behaviour, int event) {
    if (Main::Here()) Begin(SitesOf(RecordOf(behaviour))[std::size_t(event)]);
}
void LeaveEvent() {
    if (Main::Here()) End();
}

void EnterStretch(const char* name, const std::source_location& place) {
    if (!Main::Here()) return;
    const auto known = std::ranges::find_if(profiler.stretches, [&](const Site& site) {
        return site.place.line() == place.line() && site.place.file_name() == place.file_name();
    });
    Begin(known != profiler.stretches.end() ? *known : profiler.stretches.emplace_back(Site{nullptr, 0, name, place}));
}

// ---- The window

template <class F> void EachSite(const F& call) {
    for (Site& site : profiler.stages) call(site);
    for (Site& site : profiler.stretches) call(site);
    for (const auto& sites : profiler.classes) std::ranges::for_each(*sites, call);
}

void BeginWindow() {
    EachSite([](Site& site) {
        site = {.type = site.type,
                .event = site.event,
                .stretch = site.stretch,
                .place = site.place,
                .muted = std::max(site.muted - 1, 0)};
    });
    profiler.frames = 0;
    profiler.inFrame.clear();
    profiler.begun = Clock::now();
    profiler.begunTicks = Now();
}

void WatchStages() {
    for (int stage = int(Stage::Physics); stage <= int(Stage::End); stage++) {
        Site& site = profiler.stages[std::size_t(stage)] = {nullptr, stage};
        profiler.around.push_back(Loop::Add(Turns::FirstIn(Stage(stage)), [&site] { Begin(site); }));
        profiler.around.push_back(Loop::Add(Turns::LastIn(Stage(stage)), [] { End(); }));
    }
}

std::string_view NameOf(const Site& site) {
    static constexpr std::string_view kStages[] = {"Begin",  "Physics",      "Update", "Late",
                                                   "Layout", "BeforeRender", "Render", "End"};
    return site.type ? EventName(site.event) : site.stretch ? site.stretch : kStages[site.event];
}

std::string_view KindOf(const Site& site) {
    if (!site.type) return "marker";
    constexpr int kEachTime[] = {kEventNumber<&Behaviour::OnPhysics>, kEventNumber<&Behaviour::OnUpdate>,
                                 kEventNumber<&Behaviour::OnLateUpdate>};
    return std::ranges::count(kEachTime, site.event) ? "update" : "message";
}

// Shortens "void engine::(anonymous namespace)::Picture::Cull()" to "engine::Picture::Cull".
std::string FunctionOf(const std::source_location& place) {
    constexpr std::string_view kHidden = "(anonymous namespace)::";
    std::string name = place.function_name();
    for (std::size_t at; (at = name.find(kHidden)) != name.npos;) name.erase(at, kHidden.size());
    name.erase(std::min(name.find('('), name.size()));
    return name.substr(name.rfind(' ') + 1);
}

std::string OwnerOf(const Site& site) {
    if (site.stretch) return FunctionOf(site.place);
    return std::string(site.type ? site.type->Name() : "Frame");
}

// ---- Where they stand in the sources

// Where methods stand in the sources, from a list that the build leaves beside the program. Empty if there is none.
const std::map<std::string, std::string, std::less<>>& Places() {
    static const auto& places = *[] {
        auto* const found = new std::map<std::string, std::string, std::less<>>;
        std::error_code unknown;
        const Path program = std::filesystem::read_symlink("/proc/self/exe", unknown);
        std::istringstream list(
            std::string(AsText(Files::Read(program.parent_path() / "MethodPlaces.txt").value_or(Bytes()))));
        for (std::string method, place; list >> method >> place;) found->emplace(method, place);
        return found;
    }();
    return places;
}

// Returns a place like "game/driving/vehicle/car_controller.cpp:120". The method may belong to a base of the class.
std::string SourceOf(const Site& site) {
    if (site.stretch) {
        const std::string_view file = site.place.file_name();
        const std::size_t engine = file.rfind("/engine/"), game = file.rfind("/game/");
        const std::size_t root = game != file.npos ? game : engine;
        return fmt::format("{}:{}", root == file.npos ? file : file.substr(root + 1), site.place.line());
    }
    for (const TypeRecord* type = site.type; type; type = type->Base())
        if (const auto found = Places().find(fmt::format("{}.{}", type->ShortName(), EventName(site.event)));
            found != Places().end())
            return found->second;
    return "";
}

// ---- Frames that took long, or much memory

void BeginFrame() {
    profiler.depth = 0;
    profiler.frames++;
    profiler.inFrame.clear();
    profiler.frameStart = Now();
    profiler.frameBytes = allocatedByThread;
}

std::string InBrackets(const std::string& place) { return place.empty() ? "" : " (" + place + ")"; }

// Names what made a frame slow, as "CarController.OnUpdate 81.3 ms (game/driving/...:120), Frame.Update 0.2 of 95.1 ms,
// Level.OnStart 3.0 ms 2048 KB": all that took a millisecond itself, or a tenth of the frame with what it called, or much
// memory.
std::string DearestOfFrame(int64_t ticks, double millisecondsOfTick) {
    constexpr std::size_t kTold = 16, kToldMore = 4;
    constexpr int64_t kMuchMemory = 256 << 10;
    std::string text;
    std::vector<Site*> rest = profiler.inFrame;
    const auto tell = [&](int64_t Site::* figure, std::size_t most, int64_t least) {
        std::ranges::sort(rest, std::greater(), figure);
        const auto end =
            std::ranges::find_if(rest | std::views::take(most), [&](Site* site) { return site->*figure < least; });
        for (const Site* site : std::ranges::subrange(rest.begin(), end)) {
            const double self = double(site->frameSelf) * millisecondsOfTick,
                         total = double(site->frameTotal) * millisecondsOfTick;
            text += fmt::format("{}{}.{} {:.1f}", text.empty() ? "" : ", ", site->type ? site->type->ShortName() : "Frame",
                                NameOf(*site), self);
            if (figure == &Site::frameTotal) text += fmt::format(" of {:.1f}", total);
            text += " ms";
            if (site->frameBytes >= kMuchMemory) text += fmt::format(" {} KB", site->frameBytes >> 10);
            text += InBrackets(SourceOf(*site));
        }
        rest.erase(rest.begin(), end);
    };
    tell(&Site::frameSelf, kTold, int64_t(1 / millisecondsOfTick));
    tell(&Site::frameTotal, kToldMore, ticks / 10);
    tell(&Site::frameBytes, kToldMore, kMuchMemory);
    return text;
}

// Keeps slow frames for reports, unless the machine is always as slow as that.
void EndFrame() {
    constexpr double kHitch = 100, kBetweenSteps = 5, kStandsOut = 2;  // ms; s; times the usual length of a frame
    constexpr int64_t kHungry = 2 << 20;                               // bytes
    constexpr double kBetweenHungry = 1;                               // s
    constexpr double kShare = 0.05;                                    // how much each frame counts in the average
    constexpr std::size_t kKept = 64;
    if (profiler.frameStart == 0) return;
    const int64_t ticks = Now() - profiler.frameStart, bytes = allocatedByThread - profiler.frameBytes;
    const double each = MillisecondsOfTick(), took = double(ticks) * each;
    const double usual = std::exchange(profiler.usual, profiler.usual + (took - profiler.usual) * kShare);
    const bool isHungry = bytes >= kHungry && Time::Real() >= profiler.nextHungry;
    if (isHungry) profiler.nextHungry = Time::Real() + kBetweenHungry;
    if (took < kHitch && !isHungry) return;
    const std::string methods = DearestOfFrame(ticks, each);
    if (profiler.hitches.size() == kKept) profiler.hitches.pop_front();
    profiler.hitches.push_back(Json(Json::Map{{"atMs", int64_t(Time::Real() * 1000)},
                                              {"ms", std::round(took)},
                                              {"allocKB", bytes >> 10},
                                              {"methods", methods}})
                                   .Serialize());
    if (took < kHitch || took < usual * kStandsOut || Time::Real() < profiler.nextStep) return;
    profiler.nextStep = Time::Real() + kBetweenSteps;
    Snagwire::Breadcrumb("hitch", fmt::format("{:.0f} ms", took), {{"methods", methods}});
}

void Switch() {
    if (profiler.wanted == Collecting()) return;
    profiler.depth = 0;
    if (!profiler.wanted) {
        eventProbe = {};
        scopeProbe = {};
        return profiler.around.clear();
    }
    profiler.table.resize(4096);
    WatchStages();
    BeginWindow();
    profiler.frameStart = 0;
    profiler.around.push_back(Loop::Add(Turns::FirstIn(Stage::Begin), &BeginFrame));
    profiler.around.push_back(Loop::Add(Turns::LastIn(Stage::End), &EndFrame));
    eventProbe = {&EnterEvent, &LeaveEvent};
    scopeProbe = {&EnterStretch, &LeaveEvent};
}

}  // namespace

void SetCollecting(bool collect) {
    profiler.wanted = collect;
    Main::Post(&Switch);
}
bool Collecting() { return eventProbe.enter != nullptr; }

std::string SnapshotJson(bool reset) {
    std::vector<const Site*> called;
    int known = 0;
    EachSite([&](const Site& site) {
        known += site.calls > 0 || site.muted;
        if (site.calls) called.push_back(&site);
    });
    std::ranges::sort(called, std::greater(), &Site::total);

    const auto milliseconds = [each = MillisecondsOfTick()](int64_t ticks) { return double(ticks) * each; };
    std::string text = fmt::format(R"({{"collecting":{},"sites":{},"frames":{},"windowMs":{:.0f},"methods":[)", Collecting(),
                                   known, profiler.frames, MillisecondsOfWindow());
    for (std::size_t i = 0; i < std::min(called.size(), kMostTold); i++) {
        const Site& site = *called[i];
        text += fmt::format(
            R"({}{{"kind":"{}","name":"{}","method":{},"src":{},"count":{},"totalMs":{:.3f},"selfMs":{:.3f},"maxMs":{:.3f},"allocations":{},"allocKB":{}}})",
            i ? "," : "", KindOf(site), NameOf(site), Json(OwnerOf(site)).Serialize(), Json(SourceOf(site)).Serialize(),
            site.calls, milliseconds(site.total), milliseconds(site.self), milliseconds(site.longest), site.allocations,
            site.bytes / 1024);
    }
    text += R"(],"hitches":[)";
    for (const std::string& hitch : profiler.hitches) text += (text.back() == '[' ? "" : ",") + hitch;
    text += fmt::format(R"(],"truncated":{}}})", called.size() > kMostTold);
    if (reset) BeginWindow();
    return text;
}

}  // namespace game::SnagwireMethodProfiler
