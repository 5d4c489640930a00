#pragma once

#include <chrono>
#include <limits>

#include "engine/core/event.h"
#include "game/scripting/host/problem.h"
#include "game/scripting/vm/budget.h"

namespace game {

class IModClock {
public:
    virtual ~IModClock() = default;

    virtual double Time() const = 0;          // game time, for timers and rate limits
    virtual double UnscaledTime() const = 0;  // for the window in which errors are counted
};

struct ModSessionOptions {
    int errorBudget = 10;  // so many errors within the window stop a script
    float errorWindowSeconds = 5;
    float tickSeconds = 0.1f, secondSeconds = 1;
    int maxTimersPerScript = 64;
    float minEverySeconds = 0.1f;
    int maxSpawnsPerSecond = 10, maxRepairsPerSecond = 20, maxLogLinesPerSecond = 50;
    float bannerMinSeconds = 0.5f;
    bool timers = true;
    ScriptExecutionLimits limits{};  // the session only uses frameBudgetMs
    int maxDeferredCalls = 256;
    std::set<std::string, std::less<>> lifecycleCalls{"OnModeStart", "OnModeEnd", "OnRoundStart",
                                                      "OnRoundEnd"};  // calls of these methods never wait for the next frame
    bool multiplayer = false;
};

// One run of a level's scripts: a mode and its mods. They share one time budget for each frame; what doesn't fit waits for
// the next one. Errors in a script never leave the session. Main thread. Hold the pointer during calls, since a script may
// end the session.
class ModSession {
public:
    ModSession(const IModClock&, ModReporter&, ModSessionOptions = {});  // the clock and the reporter must outlive it
    ModSession(const ModSession&) = delete;
    ~ModSession();

    // Begins a session, and ends the active one
    static std::shared_ptr<ModSession> Begin(const IModClock&, ModReporter&, ModSessionOptions = {});
    static std::shared_ptr<ModSession> Active();
    void End();  // calls that wait are still made
    bool Ended() const { return ended_; }

    ModScriptPtr Add(std::string entryId, std::string path, ScriptBehaviour, bool isMode, TextMap files = {});
    void Remove(ModScriptPtr);
    const std::vector<ModScriptPtr>& Scripts() const { return scripts_; }  // the mode first
    bool IsRunning(const ModScriptPtr&) const;                             // it belongs to this session, and wasn't stopped
    ModScriptPtr Find(std::string_view entryId) const;
    ModScriptPtr Mode() const { return !scripts_.empty() && scripts_[0]->isMode ? scripts_[0] : nullptr; }
    bool ModeHas(std::string_view method, std::size_t argumentCount) const;

    const ModScriptPtr& Current() const { return current_; }  // the script whose code is running
    std::string CurrentEntryId() const { return current_ ? current_->entryId : ""; }
    bool CurrentIsMod() const { return current_ && !current_->isMode; }

    // A script gets a call if it has a method of that name with as many parameters. "Start" comes before all others, and
    // "OnDestroy" after them.
    void Update(float dt, const std::function<bool()>& isPlaying);  // also "OnTick" and "OnSecond", but no timers
    void LateUpdate();
    void FixedUpdate();
    void Call(const std::string& method, const ScriptArguments& = {});
    void CallOn(ModScriptPtr, const std::string& method, const ScriptArguments& = {});  // never waits
    void Run(ModScriptPtr, const std::function<void()>& onItsBehalf);
    void FlushDeferred();

    // Timers of the script that is running.
    void After(float seconds, const std::string& method);
    void Every(float seconds, const std::string& method);
    void Cancel(std::string_view method);
    void RunTimers();
    bool AllowSpawn();
    bool AllowRepair();
    bool AllowBanner(int screen);
    bool AllowLogLine();

    void ReportError(std::string message) { reporter_.Error(std::move(message)); }
    void ReportLimit(std::string kind, std::string phrase, ScriptArguments = {});

    // What the scripts were loaded from, to notice edits. The functions give null for an id they do not know.
    void TrackSource(const std::string& entryId, std::string source) { sources_[entryId] = std::move(source); }
    bool SourceChanged(std::string_view entryId, std::string_view source) const;
    bool SourcesChanged(const std::function<const std::string*(const std::string& entryId)>& sourceOf) const;
    std::vector<ModScriptPtr> FilesChanged(const std::function<const TextMap*(const std::string& entryId)>& filesOf) const;
    void ReplaceFiles(ModScript& script, TextMap files) { script.files = std::move(files); }

    const ModSessionOptions options;
    engine::Event<ModScript&> scriptStopped;

private:
    using Duration = TimeSpent::Duration;
    using Share = scripting::Budget::Share;
    using Stopwatch = scripting::Budget::Stopwatch;
    struct Deferred {
        ModScriptPtr script;
        std::string method;
        ScriptArguments arguments;
    };
    struct Timer {
        double due;
        std::string method;
        float interval;  // 0: once
        ModScriptPtr script;
    };

    template <class F> void Guarded(ModScriptPtr, std::string_view method, const F& call);
    void Start(const ModScriptPtr&);
    Duration TimeLeft(const ModScript&) const;
    void Charge(ModScript&, std::string_view method, const Stopwatch&);
    bool IsBudgetUsedUp() const;
    void Dispatch(ModScriptPtr, const std::string& method, const ScriptArguments&, bool mayWait);
    void RunNextDeferred();
    void UpdateScripts(float dt);
    void OnFailure(ModScript&, const std::exception_ptr&);
    void CountError(ModScript&);
    void Stop(ModScript&, ModProblem, bool byLimit);
    void Silence(const ModScript&);
    void Schedule(float delay, float interval, const std::string& method);

    const IModClock& clock_;
    ModReporter& reporter_;
    std::vector<ModScriptPtr> scripts_;
    ModScriptPtr current_;
    TextMap sources_;
    bool isEnding_ = false, ended_ = false;

    std::deque<Deferred> deferred_;
    Duration budget_{}, used_{};  // for the scripts' own work in a frame
    TimeSpent spent_;             // all that they have taken from the game
    bool warmedUp_ = false;
    std::size_t resumeAt_ = 0;
    float towardsTick_ = 0, towardsSecond_ = 0;

    std::vector<Timer> timers_;
    std::map<int, double> nextBannerTimes_;
    struct Rate {
        double windowStart = -std::numeric_limits<double>::infinity();
        int count = 0;
    };
    bool IsWithin(Rate&, int mostPerSecond) const;
    Rate spawns_, repairs_, logLines_;
};

// A script's line for the log, which is cut: it could fill the disk. `write` is one of the functions of engine::Log.
void WriteToLog(std::string_view prefix, const engine::Value& message,
                void (*write)(std::string_view, const engine::Object*));

// Lets lambdas that a script has given to the host run as part of that script, as long as the script runs.
class ModSessionCallbacks final : public IScriptCallbackHost {
public:
    static ModSessionCallbacks& Instance();

    std::shared_ptr<void> Capture() override;
    void Invoke(const std::shared_ptr<void>& context, std::function<void()> call) override;
};

}  // namespace game
