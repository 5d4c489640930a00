#include "game/qa/runs/test_run.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/app/application.h"
#include "engine/app/tour_player.h"
#include "engine/assets/files.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "game/framework/qa/goals.h"
#include "game/framework/util/random_id.h"
#include "game/qa/automation/interface.h"
#include "game/qa/automation/search.h"
#include "game/qa/profiler/screen_motion.h"
#include "game/qa/remote/script_problems.h"
#include "game/qa/reports/hierarchy_attachment.h"
#include "game/qa/runs/stuck.h"
#include "game/qa/steps/targets.h"

using namespace engine;

namespace game {
namespace {

constexpr double kLongestQuestion = 30 * 60;  // seconds in which somebody must say how the run goes on
constexpr std::size_t kLongestLog = 4 << 20, kMostFinished = 8, kMostRecorded = 200, kMostActions = 2000, kMostTraced = 5000;

std::shared_ptr<TestRun> active;
std::vector<std::shared_ptr<TestRun>> finished;  // the oldest first
std::vector<TestRun::Deed> recorded;             // what was done while no run was stuck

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
    Save(Files::In(TestRunFolder(), name), Bytes(bytes.begin(), bytes.end())).Forget();
}

}  // namespace

Path TestRunFolder() { return Application::Info().cache / "test_run"; }

void CancelRunFromAfar() {
    if (active && active->IsFromAfar()) active->Cancel();
}

// ---- All runs

std::shared_ptr<TestRun> TestRun::Active() { return active; }

std::shared_ptr<TestRun> TestRun::For(const char* what, const std::string& name) {
    std::shared_ptr<TestRun> run = Active();
    if (run && !name.empty()) return run;
    throw InvalidOperation(fmt::format("ScriptTest.{}(\"{}\") only works inside a test run", what, name));
}

std::shared_ptr<TestRun> TestRun::Find(std::string_view id) {
    if (active && (id.empty() || id == active->id_)) return active;
    for (auto run = finished.rbegin(); run != finished.rend(); ++run)
        if (id.empty() || id == (*run)->id_) return *run;
    return nullptr;
}

std::shared_ptr<TestRun> TestRun::Start(std::shared_ptr<RunSource> source, Settings settings) {
    std::error_code failure;
    std::filesystem::remove_all(TestRunFolder(), failure);
    active.reset(new TestRun(std::move(source), std::move(settings)));
    const std::shared_ptr<TestRun> run = active;
    GoalReporter::session.run = run->id_;
    SnagwireScreenMotion::Begin();
    GoalReporter::RearmForSession();
    run->watch_ = run->Watch();
    run->work_ = run->Play();
    return run;
}

TestRun::TestRun(std::shared_ptr<RunSource> source, Settings settings)
    : id_(RandomId(12)),
      settings_(std::move(settings)),
      source_(std::move(source)),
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

void TestRun::Keep(Deed deed) {
    const bool isHelp = active && active->stuck_;
    std::vector<Deed>& deeds = isHelp ? active->recorded_ : recorded;
    deeds.push_back(std::move(deed));
    if (!isHelp && deeds.size() > kMostRecorded) deeds.erase(deeds.begin());
}

Json::List TestRun::LinesOf(const std::vector<Deed>& deeds, bool asTour) {
    Json::List lines;
    for (const Deed& deed : deeds)
        if (asTour) lines.insert(lines.end(), deed.tour.begin(), deed.tour.end());
        else if (!deed.script.empty()) lines.push_back(deed.script);
    return lines;
}

Json::List TestRun::Recorded(bool asTour, bool clear) {
    Json::List lines = LinesOf(recorded, asTour);
    if (clear) recorded.clear();
    return lines;
}

// ---- From start to end

Task<> TestRun::Play() {
    std::exception_ptr failure;
    try {
        output_ = co_await source_->Play(*this);
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure) {
        Json::Map error = ProblemOf(failure);
        // A script that was stopped says where it was called, which is behind its last line.
        if (error.GetInt("line") > settings_.lineCount) error.Set("line", line_);
        co_return Finish("failed", std::move(error));
    }
    if (!actions_.empty() && actions_.back()->picture.empty()) {
        const std::string picture = co_await TakePicture("end.jpg");
        actions_.back()->picture = picture;
    }
    Finish("passed");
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
    if (!actions_.empty() && actions_.back()->ended < 0)
        co_await End(actions_.back(), "The time of the run was over. There is " + WhatIsThere(), {});
    if (state_ == "running") Finish("timeout", {{"message", "Test run timed out"}});
}

void TestRun::Cancel() {
    if (active.get() != this) return;
    work_.Stop();
    Finish("cancelled");
}

void TestRun::Finish(std::string state, Json::Map error) {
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
                    actionCount_, heals_));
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

// ---- Lines and actions

void TestRun::Reach(int line) {
    if (line == line_) return;
    line_ = line;
    if (runTo_ > 0 && line >= runTo_) runTo_ = 0, pausesNext_ = true;
    if (trace_.size() >= kMostTraced) {
        trace_.erase(trace_.begin(), trace_.begin() + kMostTraced / 2);
        traceDropped_ += kMostTraced / 2;
    }
    trace_.push_back({line, Elapsed()});
}

TestRun::Record TestRun::Begin(std::string text) {
    actionCount_++;
    if (!steps_.empty()) steps_.back().actions++;
    return Note(std::move(text));
}

TestRun::Record TestRun::Note(std::string text) {
    if (actions_.size() >= kMostActions && actions_.front()->ended >= 0) actions_.pop_front();
    noted_++;
    return actions_.emplace_back(std::make_shared<Action>(line_, std::move(text), Elapsed()));
}

Task<> TestRun::End(Record action, std::string failure, std::optional<Search> wanted) {
    action->ended = Elapsed();
    action->failure = std::move(failure);
    const bool failed = !action->failure.empty();
    if (failed) Explain(*action, wanted);
    if (failed || settings_.picturesEach) {
        const std::string picture = co_await TakePicture(fmt::format("{:03}.jpg", noted_));
        action->picture = picture;
    }
}

// Keeps what helps to understand a failure: what is there at the moment.
void TestRun::Explain(Action& action, const std::optional<Search>& wanted) {
    action.hierarchy = fmt::format("{:03}.json", noted_);
    Save(Files::In(TestRunFolder(), action.hierarchy), HierarchyAttachment::Capture(true).bytes).Forget();
    action.explained = fmt::format("{:03}.txt", noted_);
    Save(action.explained,
         (wanted ? wanted->Explain(Elapsed() - action.begun) + "\n\n" : "") + "On the screen:\n" + DescribeInterface());
}

// Returns the name of the picture; empty if there is none.
Task<std::string> TestRun::TakePicture(std::string name) {
    const std::string failure = co_await PlayStep("picture " + name, TestRunFolder());
    co_return failure.empty() ? name : "";
}

void TestRun::BeginStep(std::string name) {
    CloseStep("passed");
    if (name == settings_.pauseAt) pausesNext_ = true;
    steps_.push_back({.name = std::move(name), .begun = Elapsed()});
}

void TestRun::CloseStep(const std::string& status) {
    if (steps_.empty() || steps_.back().ended >= 0) return;
    steps_.back().status = status;
    steps_.back().ended = Elapsed();
}

// ---- Goals, and what other games tell

TestRun::Goal& TestRun::GoalFor(const std::string& id) {
    const auto known = std::ranges::find(goals_, id, &Goal::id);
    if (known != goals_.end()) return *known;
    return goals_.emplace_back(Goal{.id = id, .step = StepNow()});
}

Task<bool> TestRun::WaitForGoal(std::string id, double seconds, bool isRequired) {
    Goal& goal = GoalFor(id);
    goal.required |= isRequired;
    goal.step = StepNow();
    goal.timeout = std::max(seconds, 0.0);
    goal.waitingSince = Elapsed();
    const auto isOver = [&] { return Elapsed() - goal.waitingSince >= goal.timeout; };
    while (goal.status != "reached" && !isOver()) co_await NextFrame();
    goal.waitingSince = -1;
    if (goal.status == "reached") co_return true;
    if (!isRequired) {
        goal.status = "missed";
        Say(fmt::format("run {}: optional goal {} not confirmed within {:.0f}s", id_, id, goal.timeout));
    }
    co_return false;
}

void TestRun::ConfirmGoal(const std::string& id) {
    Goal& goal = GoalFor(id);
    if (goal.reachedAt < 0) goal.reachedAt = Elapsed();
    goal.status = "reached";
    if (stuck_ && stuckKind_ == "goal") Resolve(Directive::Retry);
}

Task<std::string> TestRun::Hear(std::string key, double seconds) {
    for (const double latest = Elapsed() + seconds; !party.Received(key); co_await NextFrame())
        if (Elapsed() >= latest) {
            party.StopWaiting(key);
            throw TestFailure(fmt::format("No seat of the party shared \"{}\" within {:.0f}s", key, seconds));
        }
    co_return *party.Received(key);
}

Task<> TestRun::MeetAt(std::string barrier, double seconds) {
    party.Reach(barrier);
    const double latest = Elapsed() + seconds;
    while (!party.HasPassed() && Elapsed() < latest) co_await NextFrame();
    const bool passed = party.HasPassed();
    party.LeaveBarrier();
    if (!passed)
        throw TestFailure(
            fmt::format("Not every seat of the party reached barrier \"{}\" within {:.0f}s", barrier, seconds));
}

// ---- Stuck

Task<std::optional<TestRun::Directive>> TestRun::Park(Trouble trouble) {
    if (stuck_ || state_ != "running") co_return std::nullopt;
    const std::string step = StepNow();
    if (const auto variables = source_->Variables()) trouble.more.Set("locals", *variables);
    stuck_ = DescribeStuck({.kind = trouble.kind,
                            .target = trouble.target,
                            .reason = trouble.reason,
                            .step = step,
                            .line = line_,
                            .action = actions_.empty() ? "" : actions_.back()->text,
                            .more = trouble.more,
                            .log = log_});
    stuckKind_ = trouble.kind;
    directive_.reset();
    state_ = "stuck";
    Say(fmt::format("run {} parked ({}) at step \"{}\": {}", id_, trouble.kind, step, trouble.target));
    KeepRecords();  // saved now, since perhaps nobody answers
    for (const double latest = Time::Real() + kLongestQuestion; !directive_ && Time::Real() < latest;) co_await NextFrame();
    stuck_.reset();
    state_ = "running";
    isGivenUp_ = !directive_ || directive_ == Directive::Abort;
    if (isGivenUp_) co_return std::nullopt;
    if (trouble.kind != "pause") heals_++;
    co_return directive_;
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
