#pragma once

#include <deque>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/framework/io/json.h"
#include "game/qa/automation/search.h"
#include "game/qa/runs/party.h"
#include "game/qa/runs/run_source.h"
#include "game/qa/steps/input_visualizer.h"

namespace game {

engine::Path TestRunFolder();  // where pictures and records of the last run lie
void CancelRunFromAfar();      // the player has sent away whoever was looking into the game

// A test that a tester's program plays, one at a time. Where something fails, at a breakpoint and where it asks for a person it
// doesn't end, but says how things are and waits half an hour to be told how it goes on.
class TestRun : public std::enable_shared_from_this<TestRun> {
public:
    struct Settings {
        double seconds = 600;  // doesn't include the time that the run waits for an answer
        std::string pauseAt;   // the name of a step
        int fromLine = 0;      // what the source began with; 0: with the first
        int toLine = 0;        // the run pauses at this line. 0: it doesn't
        int lineCount = 0;
        bool picturesEach = false, showsInput = true, fromAfar = false;
    };
    static std::shared_ptr<TestRun> Start(std::shared_ptr<RunSource>, Settings);
    static std::shared_ptr<TestRun> Active();  // null: no run is going on
    // The same for what makes sense only in a run, such as Barrier("ready"). Throws if there is none, or no name.
    static std::shared_ptr<TestRun> For(const char* what, const std::string& name);
    // Also finds runs that have ended. Without an id, it returns the newest
    static std::shared_ptr<TestRun> Find(std::string_view id);

    ~TestRun();

    Json::Map Status() const;
    std::string Report() const;  // a report for people to read

    const std::string& Id() const { return id_; }
    double Elapsed() const;                              // seconds
    const std::string& State() const { return state_; }  // running, stuck, passed, failed, timeout or cancelled
    void Cancel();
    void PauseSoon() { pausesNext_ = true; }
    bool IsFromAfar() const { return settings_.fromAfar; }

    enum class Directive { Retry, Continue, Step, RunTo, Abort };
    bool IsParked() const { return bool(stuck_); }
    engine::Task<Json> Help(std::string lines) { return source_->Help(std::move(lines)); }
    void Resolve(Directive, int line = 0);

    // ---- For what it plays

    void Reach(int line);  // call it before each line
    bool PausesNow() { return std::exchange(pausesNext_, false); }

    struct Trouble {
        std::string kind;  // element, goal, exception or pause
        std::string target, reason;
        Json::Map more{};  // goes into the answer for whoever helps
    };
    // Waits for somebody's help. None: the run was given up, and what the caller throws then must end it.
    engine::Task<std::optional<Directive>> Park(Trouble);
    bool IsGivenUp() { return std::exchange(isGivenUp_, false); }  // true once after that: don't park again

    struct Action {
        int line;
        std::string text;
        double begun, ended = -1;
        std::string failure{}, picture{}, hierarchy{}, explained{};  // the last three are names of files
    };
    using Record = std::shared_ptr<Action>;
    Record Begin(std::string text);
    Record Note(std::string text);  // the same for what isn't an action
    // With a failure, it keeps how things are: a picture, the scenes, and what `wanted` may have meant.
    engine::Task<> End(Record, std::string failure, std::optional<Search> wanted);

    void BeginStep(std::string name);

    struct Goal {
        std::string id, step;
        std::string status = "pending";  // or "reached" or "missed"
        bool required = false;
        double waitingSince = -1, timeout = 0, reachedAt = -1;
    };
    engine::Task<bool> WaitForGoal(std::string id, double seconds,
                                   bool isRequired);  // false: it wasn't reached in that time
    void ConfirmGoal(const std::string& id);

    // These throw if the time is over.
    engine::Task<std::string> Hear(std::string key, double seconds);
    engine::Task<> MeetAt(std::string barrier, double seconds);

    Party party;

    // What a person does while it is stuck, or without any run, as a line of a script and as lines of a tour.
    struct Deed {
        std::string script;  // empty: it only looked at the game
        std::vector<std::string> tour;
    };
    static void Keep(Deed);
    static Json::List Recorded(bool asTour, bool clear);

private:
    struct Step {
        std::string name, status = "running";
        double begun, ended = -1;
        int actions = 0;
    };
    struct Trace {
        int line;
        double at;
    };

    TestRun(std::shared_ptr<RunSource>, Settings);
    static void Abandon();  // called when the game ends
    static Json::List LinesOf(const std::vector<Deed>&, bool asTour);

    engine::Task<> Play();
    engine::Task<> Watch();
    engine::Task<std::string> TakePicture(std::string name);
    void Explain(Action&, const std::optional<Search>& wanted);
    void Finish(std::string state, Json::Map error = {});
    void CloseStep(const std::string& status);
    std::string StepNow() const { return steps_.empty() ? "" : steps_.back().name; }
    Goal& GoalFor(const std::string& id);
    void KeepRecords() const;
    friend struct TestRunHook;

    const std::string id_;
    const Settings settings_;
    const std::shared_ptr<RunSource> source_;
    const double begun_;

    std::string state_ = "running", output_;
    Json::Map error_;
    double ended_ = -1, left_;  // seconds
    int line_ = 0, runTo_ = 0, actionCount_ = 0, noted_ = 0, heals_ = 0, traceDropped_ = 0;
    bool pausesNext_ = false;     // true: it pauses before the next line
    bool isGivenUp_ = false;      // true: nobody will help, so the failure that follows ends the run
    std::deque<Record> actions_;  // only the last thousands
    std::deque<Trace> trace_;     // the lines that were reached
    std::vector<Step> steps_;
    std::list<Goal> goals_;  // whoever waits for a goal keeps a reference to it
    std::vector<Deed> recorded_;

    std::optional<Json::Map> stuck_;
    std::string stuckKind_;
    std::optional<Directive> directive_;

    std::string log_;
    engine::Subscription listening_, reaching_;
    std::unique_ptr<InputVisualizer::Meanwhile> shown_;
    engine::Task<> work_, watch_;
};

}  // namespace game
