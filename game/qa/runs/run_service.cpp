// A whole test by HTTP, with a limit, steps with names, and places to stop:
//     POST /run-test?timeout=120&pauseAt=Race&fromLine=7    a script as the body (see README.md), or with language=tour a tour.
//                                                           With pictures=each, a picture after each action. To pause at a
//                                                           line: toLine=9
//     GET  /run-test/status?id=RUN                          what was done; without an id, by the newest run. The last eight are kept
//     GET  /run-test/report                                 the same as a page for people
//     POST /run-test/resolve?directive=retry                when it is stuck: retry, continue, step, run_to (with line=12) or
//                                                           abort. Lines in the body are played first, to mend what is wrong
//     POST /run-test/resolve?directive=pause                while it goes on. Also goal_reached, with goal=KEY
//     POST /run-test/cancel
//     GET  /run-test/recorded?clear=1                       what was done by actions, as lines of a script, or with
//                                                           language=tour of a tour
//     POST /test/reset                                      puts back what tests change: the speed of time, watches, cameras
// A tour's line `snapshot` keeps all that stands in the scenes, and a picture; `snapshot 2` only two levels below the roots.
// Everything lies in TestRunFolder, with the log.
#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "engine/app/tour_player.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/core/threads.h"
#include "engine/core/tour.h"
#include "game/framework/qa/test_reset.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/reports/hierarchy_attachment.h"
#include "game/qa/runs/test_run.h"

using namespace engine;

namespace game {
namespace {

using Run = std::shared_ptr<TestRun>;

Json Refused(const char* code, const std::string& message) {
    return Json::Map{{"ok", false}, {"error", code}, {"errors", Json::List{Json::Map{{"message", message}}}}};
}
Json NotFound(const RemoteRequest& request) { return Refused("not_found", "No test run " + request.Text("id")); }

// The run's time limit, which doesn't include the time that it waits for answers.
double SecondsOf(const RemoteRequest& request) {
    const double seconds = request.Number("timeout");
    return seconds > 0 ? seconds : 600;
}

bool IsForTours(const RemoteRequest& request) { return request.Text("language") == "tour"; }

Task<RemoteReply> Start(RemoteRequest request) {
    const auto isBusy = [] { return TestRun::Active() != nullptr; };
    const auto busy = [] { return Refused("busy", "A test script is already running: " + TestRun::Active()->Id()); };
    if (isBusy()) co_return busy();
    const int fromLine = request.Int("fromLine") > 1 ? request.Int("fromLine") : 0;
    ReadSource source;
    if (IsForTours(request)) source = ReadTour(request.body, fromLine);
    else source = co_await ReadScript(request.body, fromLine);
    if (!source) {
        Json::List errors = std::move(source.error());
        if (!IsForTours(request) && ReadTour(request.body))
            errors = {Json::Map{{"message", "This is a tour, not a script: send it with language=tour"}}};
        co_return Json(Json::Map{{"ok", false}, {"errors", std::move(errors)}});
    }
    if (isBusy()) co_return busy();  // somebody else was quicker while this was compiled
    TestRun::Settings settings{.seconds = SecondsOf(request),
                               .pauseAt = request.Text("pauseAt"),
                               .fromLine = fromLine,
                               .toLine = request.Int("toLine"),
                               .lineCount = request.body.empty() ? 0 : int(std::ranges::count(request.body, '\n')) + 1,
                               .picturesEach = request.Text("pictures") == "each",
                               .showsInput = request.Flag("showInput", true),
                               .fromAfar = request.fromAfar};
    co_return Json(Json::Map{{"ok", true}, {"runId", TestRun::Start(std::move(*source), std::move(settings))->Id()}});
}

Json Status(const RemoteRequest& request) {
    const Run run = TestRun::Find(request.Text("id"));
    return run ? Json(run->Status()) : NotFound(request);
}

Task<RemoteReply> Report(RemoteRequest request) {
    const Run run = TestRun::Find(request.Text("id"));
    if (!run) co_return NotFound(request);
    co_return {"text/markdown", run->Report()};
}

Json Cancel(const RemoteRequest& request) {
    const Run run = TestRun::Find(request.Text("id"));
    if (!run) return NotFound(request);
    run->Cancel();
    return run->Status();
}

// ---- How it goes on

constexpr std::pair<std::string_view, TestRun::Directive> kDirectives[] = {{"retry", TestRun::Directive::Retry},
                                                                           {"continue", TestRun::Directive::Continue},
                                                                           {"step", TestRun::Directive::Step},
                                                                           {"run_to", TestRun::Directive::RunTo},
                                                                           {"abort", TestRun::Directive::Abort}};

void HearOthers(TestRun& run, const std::string& answer) {
    try {
        run.party.Take(Json::ParseObject(answer));
    } catch (const FormatError& failure) {
        Log::Warning("[Snagwire.ScriptTestRun] run " + run.Id() + ": unreadable party answer: " + failure.what());
    }
}

Task<RemoteReply> Resolve(RemoteRequest request) {
    const Run run = TestRun::Find(request.Text("id"));
    if (!run) co_return NotFound(request);
    const std::string name = request.Text("directive"), state = "Run " + run->Id() + " is " + run->State();
    const bool isActive = run == TestRun::Active();
    if (name == "goal_reached" || name == "party" || name == "pause") {
        if (name == "goal_reached" && request.Text("goal").empty())
            co_return Refused("bad_goal", "goal_reached needs goal=<id>");
        if (!isActive) co_return Refused("not_running", state);
        if (name == "goal_reached") run->ConfirmGoal(request.Text("goal"));
        else if (name == "pause") run->PauseSoon();
        else HearOthers(*run, request.body);
        co_return run->Status();
    }
    if (!run->IsParked()) co_return Refused("not_stuck", state);
    const auto directive = std::ranges::find(kDirectives, name, [](const auto& each) { return each.first; });
    if (directive == std::end(kDirectives))
        co_return Refused("bad_directive",
                          "directive must be retry, continue, step, run_to, abort, pause, goal_reached or party");
    const int line = request.Int("line");
    if (name == "run_to" && line < 1) co_return Refused("bad_line", "run_to needs line=<n>");
    Json snippet;
    if (request.body.find_first_not_of(" \t\r\n") != std::string::npos) snippet = co_await run->Help(request.body);
    if (!run->IsParked()) co_return Refused("not_stuck", "Run " + run->Id() + " is " + run->State());
    run->Resolve(directive->second, line);
    if (directive->second == TestRun::Directive::Abort)
        // Waits for the end, or whoever starts another run at once would find this one still busy. A script that catches the
        // failure goes on, though.
        for (int frame = 0; frame < 60 && run->State() == "running"; frame++) co_await NextFrame();
    Json::Map status = run->Status();
    if (!snippet.IsNull()) status.Set("snippet", snippet);
    co_return status;
}

// ---- Around runs

Json GetRecorded(const RemoteRequest& request) {
    return Json::Map{{"ok", true}, {"recorded", TestRun::Recorded(IsForTours(request), request.Flag("clear"))}};
}

Json InvokeTestResetMethods(const RemoteRequest&) {
    const auto [called, errors] = SnagwireTestResetAttribute::InvokeAll();
    Json::Map answer{{"ok", errors.empty()}, {"called", called}};
    if (!errors.empty()) answer.Set("error", errors);
    return answer;
}

Task<> Snapshot(std::vector<std::string> words) {
    static int number = 0;
    int levels = HierarchyAttachment::kAllLevels;
    const std::string most = words.empty() ? "" : words[0];
    if (!words.empty() && (std::from_chars(most.data(), most.data() + most.size(), levels).ec != std::errc() || levels < 0))
        throw ArgumentError("Say how many levels below the roots, or nothing for all");
    const std::string name = fmt::format("snapshot_{:03}", ++number);
    co_await NextFrame();  // so that the effects of the last step are seen
    const Bytes scenes = HierarchyAttachment::Capture(true, levels).bytes;
    co_await Workers::Run([scenes, file = Files::In(TestRunFolder(), name + ".json")] { Files::Replace(file, scenes); });
    const std::string failure = co_await PlayStep("picture " + name + ".jpg", TestRunFolder());
    if (!failure.empty()) throw Error(failure);
    Log::Info("[TestReport] " + Files::In(TestRunFolder(), name).string());
}

const RemoteRoute start{"POST /run-test", &Start}, status{"GET /run-test/status", &Status},
    report{"GET /run-test/report", &Report}, resolve{"POST /run-test/resolve", &Resolve},
    cancel{"POST /run-test/cancel", &Cancel}, recorded{"GET /run-test/recorded", &GetRecorded},
    reset{"POST /test/reset", &InvokeTestResetMethods};
const SnagwireTestResetAttribute forget{"Recorded steps", [] { TestRun::Recorded(false, true); }};
const TourStep snapshot{"snapshot", &Snapshot};

}  // namespace
}  // namespace game
