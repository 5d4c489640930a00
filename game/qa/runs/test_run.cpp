#include "game/qa/runs/test_run.h"

#include <fmt/format.h>

#include <algorithm>
#include <sstream>

#include "engine/app/application.h"
#include "engine/app/tour_player.h"
#include "engine/assets/files.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "game/framework/qa/goals.h"
#include "game/qa/automation/interface.h"
#include "game/qa/automation/search.h"
#include "game/qa/profiler/screen_motion.h"
#include "game/qa/reports/hierarchy_attachment.h"
#include "game/qa/runs/action_log.h"
#include "game/qa/runs/stuck.h"
#include "game/qa/steps/targets.h"

using namespace engine;

namespace game {
namespace {

constexpr double kLongestQuestion = 30 * 60;  // seconds in which somebody must say how the run goes on
constexpr std::size_t kLongestLog = 4 << 20, kMostFinished = 8, kMostRecorded = 200;

std::shared_ptr<TestRun> active;
std::vector<std::shared_ptr<TestRun>> finished;  // the oldest first
std::vector<std::string> recorded;               // what was done while no run was stuck, as lines of a tour

std::string NewId() {
    static int count = 0;
    return fmt::format("{:04x}{:08x}", ++count & 0xffff, uint32_t(Random::Shared().Share() * 4294967296.0));
}

void Say(const std::string& text) { Log::Info("[Snagwire.ScriptTestRun] " + text); }

// Runs on a worker, since a scene's text is long.
Task<> Save(Path file, Bytes bytes) {
    try {
        co_await Workers::Run([file, bytes = std::move(bytes)] { Files::Replace(file, bytes); });
    } catch (const std::exception& failure) {
        Log::Warning("[TestReport] Failed to write " + file.filename().string() + ": " + failure.what());
    }
}
void Save(const std::string& name, std::string_view text) {
    const Span bytes = AsBytes(text);
    Save(TestRunFolder() / name, Bytes(bytes.begin(), bytes.end())).Forget();
}

}  // namespace

Path TestRunFolder() { return Application::Info().cache / "test_run"; }

void CancelRunFromAfar() {
    if (active && active->IsFromAfar()) active->Cancel();
}

// ---- All runs

std::shared_ptr<TestRun> TestRun::Active() { return active; }

std::shared_ptr<TestRun> TestRun::Find(std::string_view id) {
    if (active && (id.empty() || id == active->id_)) return active;
    for (auto run = finished.rbegin(); run != finished.rend(); ++run)
        if (id.empty() || id == (*run)->id_) return *run;
    return nullptr;
}

std::shared_ptr<TestRun> TestRun::Start(std::string tour, Settings settings) {
    std::vector<Line> lines;
    std::istringstream text(tour);
    int number = 0;
    for (std::string line; std::getline(text, line);) {
        number++;
        const std::size_t first = line.find_first_not_of(" \t\r");
        if (first == line.npos || line.compare(first, 2, "//") == 0) continue;
        line.erase(line.find_last_not_of(" \t\r") + 1);
        const std::string plain = line.substr(first);
        if (number >= settings.fromLine || plain.starts_with("step ") || plain.starts_with("share "))
            lines.push_back({number, plain});
    }
    std::error_code failure;
    std::filesystem::remove_all(TestRunFolder(), failure);
    active.reset(new TestRun(std::move(lines), number, std::move(settings)));
    const std::shared_ptr<TestRun> run = active;
    GoalReporter::session.run = run->id_;
    SnagwireScreenMotion::Begin();
    GoalReporter::RearmForSession();
    run->watch_ = run->Watch();
    run->work_ = run->Play();
    return run;
}

TestRun::TestRun(std::vector<Line> lines, int sourceLines, Settings settings)
    : id_(NewId()),
      settings_(std::move(settings)),
      lines_(std::move(lines)),
      sourceLines_(sourceLines),
      begun_(Time::Real()),
      left_(settings_.seconds),
      runTo_(settings_.toLine) {
    listening_ = Log::Listen(ListenOn::MainThread, [this](const LogEntry& entry) {
        if (log_.size() < kLongestLog) log_ += fmt::format("{:8.2f} {}\n", Time::Real() - begun_, entry.Text());
    });
    reaching_ = GoalReporter::Reached.Add([this](const std::string& id, bool) { ConfirmGoal(id); });
    if (settings_.showsInput) shown_ = std::make_unique<InputVisualizer::Meanwhile>();
    else InputVisualizer::SetEnabled(false);
}

TestRun::~TestRun() = default;

void TestRun::Abandon() {
    if (active) active->work_.Stop(), active->watch_.Stop();
    active.reset();
    finished.clear();
}
struct TestRunHook {
    static void Listen() { Lifecycle::Unloading.Add(&TestRun::Abandon).Forget(); }
};
static const StartupHook hook{Startup::Earliest, &TestRunHook::Listen};

void TestRun::Record(std::string line) {
    const bool isHelp = active && active->stuck_;
    std::vector<std::string>& lines = isHelp ? active->recorded_ : recorded;
    lines.push_back(std::move(line));
    if (!isHelp && lines.size() > kMostRecorded) lines.erase(lines.begin());
}

Json::List TestRun::Recorded(bool clear) {
    Json::List lines(recorded.begin(), recorded.end());
    if (clear) recorded.clear();
    return lines;
}

// ---- Line by line

Task<> TestRun::Play() {
    try {
        co_await PlayLines();
    } catch (const std::exception& failure) {
        End("failed", failure.what());
    }
}

Task<> TestRun::PlayLines() {
    while (next_ < lines_.size()) {
        const Line& line = lines_[next_];
        line_ = line.number;
        if (runTo_ > 0 && line_ >= runTo_) runTo_ = 0, pausesNext_ = true;
        if (std::exchange(pausesNext_, false) &&
            !co_await Park("pause", fmt::format("line {}", line_), fmt::format("paused before line {}", line_)))
            co_return End("failed", "Test run stopped at a breakpoint");
        co_await PlayLine(party.Filled(line.text));
        if (state_ != "running") co_return;
    }
    End("passed");
}

// Plays a line, again and again if the tester wants to retry it.
Task<> TestRun::PlayLine(std::string text) {
    played_.push_back({line_, text, Time::Real() - begun_});
    actions_++;
    if (!steps_.empty()) steps_.back().actions++;
    TestReport::Started(text);
    const std::string failure = co_await PlayStep(text, TestRunFolder());
    if (failure.empty()) TestReport::Done(text);
    else TestReport::Failed(text, failure);
    const std::size_t number = played_.size();
    Played& done = played_.back();
    done.ended = Time::Real() - begun_;
    done.failure = failure;
    const bool failed = !failure.empty();
    if (failed) Explain(done);
    if (settings_.picturesEach || failed || next_ + 1 == lines_.size())
        played_.back().picture = co_await TakePicture(fmt::format("{:03}.jpg", number));
    if (failed) {
        const std::optional<Search> search = SearchIn(text);
        const bool isGoal = text.starts_with("await goal ");
        const std::string kind = isGoal ? "goal" : search ? "element" : "exception";
        const std::string target = isGoal ? WordsIn(text).at(2) : search ? search->ToString() : text;
        if (std::exchange(isGivenUp_, false) || !co_await Park(kind, target, played_.back().failure))
            co_return End("failed", played_.back().failure);
        if (directive_ == Directive::Retry) co_return;
    }
    next_++;
}

// Adds what helps to understand a failure: what is there at the moment.
void TestRun::Explain(Played& line) {
    line.failure += ". There is " + WhatIsThere();
    line.hierarchy = fmt::format("{:03}.json", played_.size());
    Save(TestRunFolder() / line.hierarchy, HierarchyAttachment::Capture(true).bytes).Forget();
    const std::optional<Search> search = SearchIn(line.text);
    line.explained = fmt::format("{:03}.txt", played_.size());
    Save(line.explained, (search ? search->Explain(Time::Real() - begun_ - line.begun) + "\n\n" : "") + "On the screen:\n" +
                             DescribeInterface());
}

// Returns the name of the picture; empty if there is none.
Task<std::string> TestRun::TakePicture(std::string name) {
    const std::string failure = co_await PlayStep("picture " + name, TestRunFolder());
    co_return failure.empty() ? name : "";
}

// Ends the run when its time is up, even if a line never ends.
Task<> TestRun::Watch() {
    constexpr double kStep = 0.25;
    while (left_ > 0) {
        const double before = Time::Real();
        co_await RealSeconds(kStep);
        if (state_ != "running" && state_ != "stuck") co_return;
        if (!stuck_) left_ -= Time::Real() - before;
    }
    work_.Stop();
    if (!played_.empty() && played_.back().ended < 0) {
        Played& open = played_.back();
        open.ended = Time::Real() - begun_;
        open.failure = "The time of the run was over";
        Explain(open);
        const std::string picture = co_await TakePicture(fmt::format("{:03}.jpg", played_.size()));
        played_.back().picture = picture;
    }
    if (state_ == "running") End("timeout", "Test run timed out");
}

void TestRun::Cancel() {
    if (active.get() != this) return;
    work_.Stop();
    End("cancelled");
}

void TestRun::End(std::string state, std::string error) {
    if (ended_ >= 0) return;
    ended_ = Time::Real() - begun_;
    state_ = std::move(state);
    error_ = std::move(error);
    stuck_.reset();
    CloseStep(state_);
    for (Goal& goal : goals_)
        if (goal.status == "pending") goal.status = "missed";
    // lets go of everything, so that whoever plays next begins with nothing pressed
    TourStep::Find("hands off")->run({}).Forget();
    listening_ = {}, reaching_ = {};
    shown_.reset();
    SnagwireScreenMotion::End();
    GoalReporter::session.run.clear();
    Say(fmt::format("run {} {} after {:.1f}s, {} step(s), {} action(s), {} heal(s)", id_, state_, ended_, steps_.size(),
                    actions_, heals_));
    KeepRecords();
    log_.clear();
    finished.push_back(shared_from_this());
    if (finished.size() > kMostFinished) finished.erase(finished.begin());
    if (active.get() == this) active.reset();
}

void TestRun::KeepRecords() const {
    Save("report.md", Report());
    Save("session.json", Json(Status()).Serialize());
    Save("log.txt", log_);
}

// ---- Steps and goals

void TestRun::BeginStep(std::string name) {
    CloseStep("passed");
    if (name == settings_.pauseAt) pausesNext_ = true;
    steps_.push_back({.name = std::move(name), .begun = Time::Real() - begun_});
}

void TestRun::CloseStep(const std::string& status) {
    if (steps_.empty() || steps_.back().ended >= 0) return;
    steps_.back().status = status;
    steps_.back().ended = Time::Real() - begun_;
}

TestRun::Goal& TestRun::GoalFor(const std::string& id) {
    const auto known = std::ranges::find(goals_, id, &Goal::id);
    if (known != goals_.end()) return *known;
    return goals_.emplace_back(Goal{.id = id, .step = steps_.empty() ? "" : steps_.back().name});
}

void TestRun::ConfirmGoal(const std::string& id) {
    Goal& goal = GoalFor(id);
    if (goal.reachedAt < 0) goal.reachedAt = Time::Real() - begun_;
    goal.status = "reached";
    if (stuck_ && stuckKind_ == "goal") Resolve(Directive::Retry);
}

// ---- Stuck

Task<bool> TestRun::Park(std::string kind, std::string target, std::string reason) {
    if (stuck_ || state_ != "running") co_return false;
    const std::string step = steps_.empty() ? "" : steps_.back().name;
    stuck_ = DescribeStuck({.kind = kind,
                            .target = target,
                            .reason = reason,
                            .step = step,
                            .line = line_,
                            .text = lines_[next_].text,
                            .log = log_});
    stuckKind_ = kind;
    directive_.reset();
    state_ = "stuck";
    Say(fmt::format("run {} parked ({}) at step \"{}\": {}", id_, kind, step, target));
    KeepRecords();  // saved now, since perhaps nobody answers
    for (const double latest = Time::Real() + kLongestQuestion; !directive_ && Time::Real() < latest;) co_await NextFrame();
    stuck_.reset();
    state_ = "running";
    isGivenUp_ = !directive_ || directive_ == Directive::Abort;
    if (isGivenUp_) co_return false;
    if (kind != "pause") heals_++;
    co_return true;
}

void TestRun::Resolve(Directive directive, int line) {
    if (directive == Directive::Step) pausesNext_ = true;
    if (directive == Directive::RunTo) {
        if (line_ < line) runTo_ = line;
        else pausesNext_ = true;
    }
    directive_ = directive;
    stuck_.reset();  // whoever asks for the state now hears that the run goes on
    state_ = "running";
}

}  // namespace game
