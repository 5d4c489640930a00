// A whole tour by HTTP, with a limit, steps with names, and places to stop:
//     POST /run-test?timeout=120&pauseAt=Race&fromLine=7    the tour as the body; with pictures=each, one after each line. To
//                                                           pause at a line: toLine=9
//     GET  /run-test/status?id=RUN                          what was done; without an id, by the newest run. The last eight are kept
//     GET  /run-test/report                                 the same as a page for people
//     POST /run-test/resolve?directive=retry                when it is stuck: retry, continue, step, run_to (with line=12) or
//                                                           abort. Lines in the body are played first, to mend what is wrong
//     POST /run-test/resolve?directive=pause                while it goes on. Also goal_reached, with goal=KEY
//     POST /run-test/cancel                                 GET /run-test/recorded?clear=1: what was done by actions, as lines
//     POST /test/reset                                      puts back what tests change: the speed of time, watches, cameras
// A line `snapshot` keeps all that stands in the scenes, and a picture; `snapshot 2` only two levels below the roots. Everything
// lies in TestRunFolder, with the log.
#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <sstream>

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

// Mistakes in a tour that can be found without playing it.
Json::List MistakesIn(const std::string& tour) {
    Json::List all;
    std::istringstream lines(tour);
    int number = 0;
    for (std::string line; std::getline(lines, line);)
        if (const std::string problem = (number++, ProblemIn(line)); !problem.empty())
            all.push_back(Json::Map{{"line", number}, {"message", problem}});
    return all;
}

Json Start(const RemoteRequest& request) {
    if (const Run run = TestRun::Active()) return Refused("busy", "A test script is already running: " + run->Id());
    if (Json::List mistakes = MistakesIn(request.body); !mistakes.empty())
        return Json::Map{{"ok", false}, {"error", "invalid"}, {"errors", std::move(mistakes)}};
    TestRun::Settings settings{.seconds = SecondsOf(request),
                               .pauseAt = request.Text("pauseAt"),
                               .fromLine = request.Int("fromLine"),
                               .toLine = request.Int("toLine"),
                               .picturesEach = request.Text("pictures") == "each",
                               .showsInput = request.Flag("showInput", true),
                               .fromAfar = request.fromAfar};
    return Json::Map{{"ok", true}, {"runId", TestRun::Start(request.body, std::move(settings))->Id()}};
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

Task<Json> PlaySnippet(std::string text) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);)
        if (const std::string failure = co_await PlayStep(line, TestRunFolder()); !failure.empty())
            co_return Json::Map{{"ok", false}, {"errors", Json::List{Json::Map{{"message", line + ": " + failure}}}}};
    co_return Json::Map{{"ok", true}, {"output", ""}};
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
        else run->party.Take(Json::ParseObject(request.body));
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
    if (request.body.find_first_not_of(" \t\r\n") != std::string::npos) snippet = co_await PlaySnippet(request.body);
    run->Resolve(directive->second, line);
    if (directive->second == TestRun::Directive::Abort)
        // waits for the end, or whoever starts another run at once would find this one still busy
        while (run->State() == "running") co_await NextFrame();
    Json::Map status = run->Status();
    if (!snippet.IsNull()) status.Set("snippet", snippet);
    co_return status;
}

// ---- Around runs

Json GetRecorded(const RemoteRequest& request) {
    return Json::Map{{"ok", true}, {"recorded", TestRun::Recorded(request.Flag("clear"))}};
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
    co_await Workers::Run([scenes, file = TestRunFolder() / (name + ".json")] { Files::Replace(file, scenes); });
    const std::string failure = co_await PlayStep("picture " + name + ".jpg", TestRunFolder());
    if (!failure.empty()) throw Error(failure);
    Log::Info("[TestReport] " + (TestRunFolder() / name).string());
}

const RemoteRoute start{"POST /run-test", &Start}, status{"GET /run-test/status", &Status},
    report{"GET /run-test/report", &Report}, resolve{"POST /run-test/resolve", &Resolve},
    cancel{"POST /run-test/cancel", &Cancel}, recorded{"GET /run-test/recorded", &GetRecorded},
    reset{"POST /test/reset", &InvokeTestResetMethods};
const SnagwireTestResetAttribute forget{"Recorded steps", [] { TestRun::Recorded(true); }};
const TourStep snapshot{"snapshot", &Snapshot};

}  // namespace
}  // namespace game
