// A whole tour by HTTP, with a limit and a place to stop:
//     POST /run-test?timeout=120&pauseAt=7          the tour as the body; with pictures=each, one after each step
//     GET  /run-test/status                         what was done, step by step
//     POST /run-test/resolve?directive=continue     after a stop, or a failure: continue, retry or stop
//     POST /test/reset                              puts back what tests change: the speed of time, watches, cameras
//     POST /run-test/cancel                         GET /run-test/report: the same as a page for people
// A line `snapshot` keeps all that stands in the scenes, and a picture. Everything lies in TestRunFolder, with the log.
#include "game/qa/remote/test_run.h"

#include <fmt/format.h>

#include <memory>
#include <ranges>
#include <sstream>

#include "engine/app/application.h"
#include "engine/app/tour_player.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/scene/scenes.h"
#include "engine/ui/survey.h"
#include "game/framework/qa/goals.h"
#include "game/framework/qa/test_reset.h"
#include "game/qa/profiler/screen_motion.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/reports/hierarchy_attachment.h"
#include "game/qa/steps/input_visualizer.h"
#include "game/qa/steps/targets.h"

using namespace engine;

namespace game {
namespace {

struct Step {
    std::string line, failure, picture;
    std::string hierarchy = {};  // a file with all that stood in the scenes when it failed
    Json::Map ui = {};           // and what could be pressed
    double seconds = 0;
};

struct Run {
    int id = 0;
    std::vector<std::string> lines;
    std::vector<Step> steps;
    std::string state = "none";  // running, paused, failed, passed, cancelled, timeout
    bool parked = false;         // paused, or failed and asked how it goes on
    std::string directive;       // the answer
    std::size_t next = 0, pauseAt = 0;
    bool showsEach = false;  // a picture after each step
    double begun = 0;
    bool fromAfar = false;
    std::optional<Step> open;  // is being done
    double openSince = 0;
    std::string log;
    Subscription listening;
    std::unique_ptr<InputVisualizer::Meanwhile> showsInput;
    Task<> work, watch;
};
constexpr std::size_t kLongestLog = 4 << 20;
Run& Current() {
    static Run& run = *new Run;
    return run;
}

bool IsOn() { return Current().state == "running" || Current().parked; }

std::string ReportOf(const Run& run) {
    std::string text = fmt::format("# Test run {}: {}\n\n", run.id, run.state);
    for (const Step& step : run.steps) {
        text += fmt::format("- `{}` {:.1f} s{}\n", step.line, step.seconds,
                            step.failure.empty() ? "" : ": **" + step.failure + "**");
        if (!step.hierarchy.empty()) text += fmt::format("\n  [What stood in the scenes]({})\n", step.hierarchy);
        if (!step.picture.empty()) text += fmt::format("\n  ![]({})\n", step.picture);
    }
    return text;
}

// What a player could do at this moment.
Json::Map UiNow() {
    constexpr std::size_t kMost = 50;
    Json::List all;
    for (const ui::Pressable& one : ui::FindPressables() | std::views::take(kMost))
        all.push_back(
            Json::Map{{"name", one.name}, {"text", one.text}, {"path", one.path}, {"x", one.place.x}, {"y", one.place.y}});
    return {{"scene", Scenes::Active().Name()},
            {"timeScale", Time::Scale()},
            {"frame", int64_t(Time::Frame())},
            {"selectables", std::move(all)}};
}

// On a worker, since a scene's text is long.
Task<> Save(Path file, Bytes bytes) {
    try {
        co_await Workers::Run([file, bytes = std::move(bytes)] { Files::Replace(file, bytes); });
    } catch (const std::exception& failure) {
        Log::Warning("[TestReport] Failed to write " + file.filename().string() + ": " + failure.what());
    }
}

void KeepScenes(const std::string& name) { Save(TestRunFolder() / name, HierarchyAttachment::Capture(true).bytes).Forget(); }

Json StatusOf(const Run&);

void KeepRecords() {
    const std::pair<const char*, std::string> records[] = {
        {"report.md", ReportOf(Current())}, {"session.json", StatusOf(Current()).Serialize()}, {"log.txt", Current().log}};
    for (const auto& [name, text] : records) {
        const Span bytes = AsBytes(text);
        Save(TestRunFolder() / name, Bytes(bytes.begin(), bytes.end())).Forget();
    }
}

void End(std::string state) {
    Current().state = std::move(state);
    Current().parked = false;
    TourStep::Find("hands off")->run({}).Forget();  // whoever plays next begins with nothing pressed
    Current().listening = {};
    Current().showsInput.reset();
    SnagwireScreenMotion::End();
    KeepRecords();
    Current().log.clear();
}

// Stops there until somebody says how it goes on.
Task<std::string> Directive(std::string state) {
    Run& run = Current();
    run.state = std::move(state);
    run.directive.clear();
    run.parked = true;
    KeepRecords();  // perhaps nobody answers
    co_await Until([] { return !Current().directive.empty(); });
    run.parked = false;
    run.state = "running";
    co_return run.directive;
}

// What helps to understand a failure, as things are now.
void Explain(Step& step, std::size_t number) {
    step.failure += ". There is " + WhatIsThere();
    step.hierarchy = fmt::format("{:03}.json", number);
    KeepScenes(step.hierarchy);
    step.ui = UiNow();
}

// Gives its name; empty: there is none.
Task<std::string> TakePicture(std::size_t number) {
    const std::string picture = fmt::format("{:03}.jpg", number);
    const std::string failure = co_await PlayStep("picture " + picture, TestRunFolder());
    co_return failure.empty() ? picture : "";
}

Task<> Play() {
    Run& run = Current();
    while (run.next < run.lines.size()) {
        const std::string line = run.lines[run.next];
        if (run.next + 1 == run.pauseAt && co_await Directive("paused") == "stop") co_return End("cancelled");
        Step& step = run.open.emplace();
        step.line = line;
        run.openSince = Time::Real();
        step.failure = co_await PlayStep(line, TestRunFolder());
        step.seconds = Time::Real() - run.openSince;
        const bool failed = !step.failure.empty();
        if (failed) Explain(step, run.next + 1);
        if (run.showsEach || failed || run.next + 1 == run.lines.size()) step.picture = co_await TakePicture(run.next + 1);
        run.steps.push_back(std::move(step));
        run.open.reset();
        if (failed) {
            const std::string answer = co_await Directive("failed");
            if (answer == "stop") co_return End("failed");
            if (answer == "retry") continue;
        }
        run.next++;
    }
    End("passed");
}

// Also for a step that never ends. The time that a run stands at a breakpoint doesn't count; but one that has failed waits for
// an answer only so long, since no other can begin meanwhile.
Task<> Watch(double seconds) {
    constexpr double kStep = 0.25, kLongestQuestion = 30 * 60;
    Run& run = Current();
    for (double asked = 0; seconds > 0 && asked < kLongestQuestion && IsOn();) {
        const double before = Time::Real();
        co_await RealSeconds(kStep);
        const double passed = Time::Real() - before;
        if (!run.parked) seconds -= passed;
        asked = run.parked && run.state == "failed" ? asked + passed : 0;
    }
    if (!IsOn()) co_return;
    const bool failed = run.parked;
    run.work.Stop();
    if (!failed && run.open) {
        Step step = *std::exchange(run.open, {});
        if (step.failure.empty()) {
            step.seconds = Time::Real() - run.openSince;
            step.failure = "The time of the run was over";
            Explain(step, run.next + 1);
        }
        if (step.picture.empty()) step.picture = co_await TakePicture(run.next + 1);
        if (!IsOn()) co_return;  // somebody has cancelled it
        run.steps.push_back(std::move(step));
    }
    End(failed ? "failed" : "timeout");
}

Json StatusOf(const Run& run) {
    Json::List steps;
    for (const Step& step : run.steps) {
        Json::Map each{{"line", step.line}, {"seconds", step.seconds}};
        if (!step.failure.empty()) each.Set("error", step.failure);
        if (!step.ui.IsEmpty()) each.Set("ui", step.ui);
        if (!step.hierarchy.empty()) each.Set("hierarchy", (TestRunFolder() / step.hierarchy).string());
        if (!step.picture.empty()) each.Set("picture", (TestRunFolder() / step.picture).string());
        steps.push_back(std::move(each));
    }
    return Json::Map{{"id", run.id},
                     {"state", run.state},
                     {"next", int(run.next) + 1},
                     {"screen_static_ms", SnagwireScreenMotion::StaticMs()},
                     {"steps", std::move(steps)}};
}

Json Start(const RemoteRequest& request) {
    if (IsOn()) throw InvalidOperation("busy: run " + std::to_string(Current().id) + " is still on");
    std::error_code failure;
    std::filesystem::remove_all(TestRunFolder(), failure);
    Run& run = Current();
    const int id = run.id + 1;
    run = Run();
    run.id = id;
    run.state = "running";
    run.pauseAt = std::size_t(request.Int("pauseAt"));
    run.showsEach = request.Text("pictures") == "each";
    run.begun = Time::Real();
    run.listening = Log::Listen(ListenOn::MainThread, [](const LogEntry& entry) {
        Run& now = Current();
        if (now.log.size() < kLongestLog) now.log += fmt::format("{:8.2f} {}\n", Time::Real() - now.begun, entry.Text());
    });
    run.fromAfar = request.fromAfar;
    if (request.Flag("showInput", true)) run.showsInput = std::make_unique<InputVisualizer::Meanwhile>();
    else InputVisualizer::SetEnabled(false);
    std::istringstream text(request.body);
    for (std::string line; std::getline(text, line);)
        if (const std::size_t first = line.find_first_not_of(" \t\r");
            first != line.npos && line.compare(first, 2, "//") != 0)
            run.lines.push_back(line);
    GoalReporter::RearmForSession();
    SnagwireScreenMotion::Begin();
    run.work = Play();
    const double limit = request.Number("timeout", 0);
    run.watch = Watch(limit > 0 ? limit : 600);
    return StatusOf(run);
}

Json Status(const RemoteRequest&) { return StatusOf(Current()); }

Json Resolve(const RemoteRequest& request) {
    const std::string directive = request.Text("directive", "continue");
    if (directive != "continue" && directive != "retry" && directive != "stop")
        throw ArgumentError("Say continue, retry or stop");
    if (!Current().parked) throw InvalidOperation("The run has not stopped");
    Current().directive = directive;
    return Json::Map{{"ok", true}};
}

Json Cancel(const RemoteRequest&) {
    if (!IsOn()) throw InvalidOperation("There is no run");
    Current().work.Stop();
    End("cancelled");
    return StatusOf(Current());
}

Json InvokeTestResetMethods(const RemoteRequest&) {
    const auto [called, errors] = SnagwireTestResetAttribute::InvokeAll();
    Json::Map answer{{"ok", errors.empty()}, {"called", called}};
    if (!errors.empty()) answer.Set("error", errors);
    return answer;
}

Task<> Snapshot(std::vector<std::string>) {
    static int number = 0;
    const std::string name = fmt::format("snapshot_{:03}", ++number);
    co_await NextFrame();  // what was done before is seen then
    KeepScenes(name + ".json");
    const std::string failure = co_await PlayStep("picture " + name + ".jpg", TestRunFolder());
    if (!failure.empty()) throw Error(failure);
    Log::Info("[TestReport] " + (TestRunFolder() / name).string());
}

Task<RemoteReply> Report(RemoteRequest) { co_return RemoteReply("text/markdown", ReportOf(Current())); }

const RemoteRoute start{"POST /run-test", &Start}, status{"GET /run-test/status", &Status},
    resolve{"POST /run-test/resolve", &Resolve}, cancel{"POST /run-test/cancel", &Cancel},
    report{"GET /run-test/report", &Report}, reset{"POST /test/reset", &InvokeTestResetMethods};
const TourStep snapshot{"snapshot", &Snapshot};

}  // namespace

void CancelRunFromAfar() {
    if (!IsOn() || !Current().fromAfar) return;
    Current().work.Stop();
    End("cancelled");
}

Path TestRunFolder() { return Application::Info().cache / "test_run"; }

}  // namespace game
