#pragma once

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
#include "game/qa/runs/party.h"
#include "game/qa/steps/input_visualizer.h"

namespace game {

engine::Path TestRunFolder();  // where pictures and records of the last run lie
void CancelRunFromAfar();      // the player has sent away whoever was looking into the game

// A tour that a tester's program plays, one at a time. At a line that fails, at a breakpoint and where it asks for a person it
// doesn't end, but says how things are and waits half an hour to be told how it goes on.
class TestRun : public std::enable_shared_from_this<TestRun> {
public:
    struct Settings {
        double seconds = 600;  // doesn't include the time that the run waits for an answer
        std::string pauseAt;   // the name of a step
        int fromLine = 0;      // lines above this one are skipped, except those that begin with "step" or "share"
        int toLine = 0;        // the run pauses at this line. 0: it doesn't
        bool picturesEach = false, showsInput = true, fromAfar = false;
    };
    static std::shared_ptr<TestRun> Start(std::string tour, Settings);
    static std::shared_ptr<TestRun> Active();  // null: no run is going on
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
    void Resolve(Directive, int line = 0);

    // ---- For lines of the tour itself

    void BeginStep(std::string name);
    // Waits for somebody's help. False: the run was given up
    engine::Task<bool> Park(std::string kind, std::string target, std::string reason);

    struct Goal {
        std::string id, step;
        std::string status = "pending";  // or "reached" or "missed"
        bool required = false;
        double waitingSince = -1, timeout = 0, reachedAt = -1;
    };
    Goal& GoalFor(const std::string& id);
    void ConfirmGoal(const std::string& id);

    Party party;

    // What a person does while it is stuck, or without any run, as lines of a tour.
    static void Record(std::string line);
    static Json::List Recorded(bool clear);

private:
    struct Line {
        int number;
        std::string text;
    };
    struct Played {  // a line, or the try of one
        int number;
        std::string text;
        double begun, ended = -1;
        std::string failure = {}, picture = {}, hierarchy = {}, explained = {};  // names of files
    };
    struct Step {
        std::string name, status = "running";
        double begun, ended = -1;
        int actions = 0;
    };

    TestRun(std::vector<Line>, int sourceLines, Settings);
    static void Abandon();  // called when the game ends

    engine::Task<> Play();
    engine::Task<> PlayLines();
    engine::Task<> PlayLine(std::string text);
    engine::Task<> Watch();
    engine::Task<std::string> TakePicture(std::string name);
    void Explain(Played&);
    void End(std::string state, std::string error = "");
    void CloseStep(const std::string& status);
    void KeepRecords() const;
    friend struct TestRunHook;

    const std::string id_;
    const Settings settings_;
    const std::vector<Line> lines_;
    const int sourceLines_;
    const double begun_;

    std::string state_ = "running", error_;
    double ended_ = -1, left_;  // seconds
    std::size_t next_ = 0;
    int line_ = 0, runTo_ = 0, actions_ = 0, heals_ = 0;
    bool pausesNext_ = false;  // true: it pauses before the next line
    bool isGivenUp_ = false;   // true: nobody will help, so the failure that follows ends the run
    std::vector<Played> played_;
    std::vector<Step> steps_;
    std::list<Goal> goals_;  // a list, since whoever waits for a goal keeps a reference to it
    std::vector<std::string> recorded_;

    std::optional<Json::Map> stuck_;
    std::string stuckKind_;
    std::optional<Directive> directive_;

    std::string log_;
    engine::Subscription listening_, reaching_;
    std::unique_ptr<InputVisualizer::Meanwhile> shown_;
    engine::Task<> work_, watch_;
};

}  // namespace game
