#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/types/callback.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/scripting/embedding/script_task.h"
#include "game/scripting/scene/api/api.h"

namespace game {

using namespace engine;

namespace {

constexpr int kMaxWaiting = 256;  // of each kind, for one script
// Each step has the budgets of a call, and one script may have many steps in a frame.
constexpr std::chrono::milliseconds kMaxTimeInFrame(500);

struct WaitForSeconds {
    explicit WaitForSeconds(float seconds = 0) : seconds(seconds) {}
    static void Describe(Type<WaitForSeconds>& t) { t.Name("Engine.WaitForSeconds").Module("Engine").Constructor<float>(); }
    float seconds;
};

struct CustomWait : std::enable_shared_from_this<CustomWait> {
    explicit CustomWait(std::function<bool()> keepWaiting) : keepWaiting(std::move(keepWaiting)) {}
    virtual ~CustomWait() = default;
    static void Describe(Type<CustomWait>& t) { t.Name("Engine.CustomWait").Module("Engine"); }
    std::function<bool()> keepWaiting;
};
struct WaitWhile : CustomWait {
    explicit WaitWhile(std::function<bool()> test) : CustomWait([test] { return test && test(); }) {}
    static void Describe(Type<WaitWhile>& t) {
        t.Name("Engine.WaitWhile").Module("Engine").Base<CustomWait>().Constructor<std::function<bool()>>();
    }
};
struct WaitUntil : CustomWait {
    explicit WaitUntil(std::function<bool()> test) : CustomWait([test] { return test && !test(); }) {}
    static void Describe(Type<WaitUntil>& t) {
        t.Name("Engine.WaitUntil").Module("Engine").Base<CustomWait>().Constructor<std::function<bool()>>();
    }
};

struct ScriptCoroutine : std::enable_shared_from_this<ScriptCoroutine> {
    static void Describe(Type<ScriptCoroutine>& t) { t.Name("Engine.Coroutine").Module("Engine"); }

    bool IsDone() const { return !script; }
    void End() {
        script.reset(), stack.clear(), wait.reset(), awaited.reset();
    }  // the script may keep this, and this the script

    ModScriptPtr script;
    std::vector<ScriptEnumerator> stack;
    double resumeAt = 0;
    std::shared_ptr<CustomWait> wait;
    std::weak_ptr<ScriptCoroutine> awaited;
};
using Coroutine = std::shared_ptr<ScriptCoroutine>;

// A delayed call, or with an object a delayed destruction.
struct Delayed {
    ModScriptPtr script;  // null: over
    double due;
    float interval = 0;
    std::string method{};
    Ref<Object> doomed{};
};

struct State {
    std::vector<Coroutine> coroutines;
    std::vector<Delayed> destroys, invokes;
    std::map<ModScriptPtr, std::chrono::steady_clock::duration> spent;
};
State& Data() {
    static auto* const state = new State;
    return *state;
}

void Charged(const ModScriptPtr& script, auto run) {
    const auto start = std::chrono::steady_clock::now();
    run();
    if ((Data().spent[script] += std::chrono::steady_clock::now() - start) > kMaxTimeInFrame)
        throw ScriptRuntimeException::Limit("script coroutines and delayed calls took too long in one frame");
}

// The current script, if it may have one more of them.
ModScriptPtr WithRoomIn(const auto& waiting, auto scriptOf) {
    const ModScriptPtr script = CurrentScript();
    if (!script)
        throw InvalidOperation("Coroutines and delayed calls work only in the methods of game mode and mod scripts.");
    if (std::ranges::count(waiting, script, scriptOf) < kMaxWaiting) return script;
    ReportLimit("waiting-count", "at most {0} coroutines or delayed calls can wait at once", {kMaxWaiting});
    return nullptr;
}

// The script may stop the coroutine from within, at any of its calls.
void Step(const Coroutine& coroutine, bool isCharged) try {
    const ModScriptPtr script = coroutine->script;
    while (!coroutine->stack.empty()) {
        const ScriptEnumerator top = coroutine->stack.back();
        bool moved = false;
        const auto move = [&] { moved = top.MoveNext(); };
        isCharged ? Charged(script, move) : move();
        if (coroutine->IsDone()) return;
        if (!moved) {
            coroutine->stack.pop_back();
            continue;
        }
        const Value yielded = top.Current();
        if (const auto nested = ScriptEnumerator::From(yielded)) {
            coroutine->stack.push_back(*nested);
            continue;
        }
        if (const auto* wait = yielded.As<WaitForSeconds>()) coroutine->resumeAt = Time::Now() + wait->seconds;
        if (auto* wait = yielded.To<CustomWait>()) coroutine->wait = wait->shared_from_this();
        if (auto* other = yielded.To<ScriptCoroutine>()) coroutine->awaited = other->weak_from_this();
        return;
    }
    coroutine->End();
} catch (...) {
    coroutine->End();
    throw;
}

void StepIfReady(const Coroutine& coroutine) {
    const Coroutine awaited = coroutine->awaited.lock();
    if (!Time::Reached(coroutine->resumeAt) || (awaited && !awaited->IsDone())) return;
    bool waits = false;
    if (const auto wait = coroutine->wait) Charged(ModScriptPtr(coroutine->script), [&] { waits = wait->keepWaiting(); });
    if (waits) return;
    coroutine->wait.reset();
    Step(coroutine, true);
}

Coroutine Start(Value routine) {
    const std::optional<ScriptEnumerator> body = ScriptEnumerator::From(routine);
    if (!body) throw ArgumentError("StartCoroutine needs what a method with 'yield return' gives.", "routine");
    std::erase_if(Data().coroutines, std::mem_fn(&ScriptCoroutine::IsDone));
    const auto coroutine = std::make_shared<ScriptCoroutine>();
    coroutine->script = WithRoomIn(Data().coroutines, &ScriptCoroutine::script);
    if (coroutine->IsDone()) return nullptr;
    coroutine->stack = {*body};
    Data().coroutines.push_back(coroutine);
    Step(coroutine, false);
    return coroutine;
}

void Invoke(std::string method, float seconds, float interval) {
    if (std::ssize(Data().invokes) > kMaxWaiting * 64)  // cancelled ones stay until the next frame
        throw ScriptRuntimeException::Limit("script made too many delayed calls in one frame");
    if (ModScriptPtr script = WithRoomIn(Data().invokes, &Delayed::script))
        Data().invokes.push_back({std::move(script), Time::Now() + seconds, interval, std::move(method)});
}

// Without a name, any.
bool IsOwnCall(const Delayed& call, std::string_view method) {
    return call.script && call.script == CurrentScript() && (method.empty() || call.method == method);
}

// Only those that were there at the start: one that adds itself anew would never let the frame end.
void RunDue(ModSession& session, std::vector<Delayed>& all) {
    for (std::size_t i = 0, count = all.size(); i < std::min(count, all.size()); i++) {
        if (!session.IsRunning(all[i].script)) all[i].script.reset();
        if (!all[i].script || !Time::Reached(all[i].due)) continue;
        const Delayed due = all[i];
        if (due.interval > 0) all[i].due = Time::Now() + due.interval;
        else all[i].script.reset();
        session.Run(due.script, [&] {
            if (due.doomed.IsNull()) Charged(due.script, [&] { session.CallOn(due.script, due.method); });
            else ObjectApi::DestroyForScript(due.doomed.Get());
        });
    }
    std::erase_if(all, [](const Delayed& each) { return !each.script; });
}

}  // namespace

void CoroutineApi::DestroyLater(Object* object, float seconds) {
    if (ModScriptPtr script = object ? WithRoomIn(Data().destroys, &Delayed::script) : nullptr)
        Data().destroys.push_back({.script = std::move(script), .due = Time::Now() + seconds, .doomed = object});
}

void CoroutineApi::Pump() {
    const auto session = ModSession::Active();
    if (!session) return;
    RunDue(*session, Data().destroys);
    RunDue(*session, Data().invokes);
    for (const Coroutine& coroutine : std::vector(Data().coroutines)) {
        session->Run(coroutine->script, [&] { StepIfReady(coroutine); });
        if (!session->IsRunning(coroutine->script)) coroutine->End();
    }
    std::erase_if(Data().coroutines, std::mem_fn(&ScriptCoroutine::IsDone));
    Data().spent.clear();
}

void CoroutineApi::Clear() {
    for (const Coroutine& coroutine : std::exchange(Data(), {}).coroutines) coroutine->End();
}

void CoroutineApi::Describe(Type<CoroutineApi>& t) {
    t.Name("VYRGames.Scripting.Engine.ScriptApi.CoroutineApi");
    t.Method("StartCoroutine", &Start).Takes({"routine"});
    t.Method(
        "StopCoroutine", +[](ScriptCoroutine* coroutine) {
            if (coroutine && coroutine->script == CurrentScript()) coroutine->End();
        });
    t.Method(
        "StopAllCoroutines", +[] {
            for (const Coroutine& coroutine : Data().coroutines)
                if (coroutine->script == CurrentScript()) coroutine->End();
        });
    t.Method("Invoke", +[](std::string method, float seconds) { Invoke(method, seconds, 0); }).Takes({"method", "seconds"});
    t.Method("InvokeRepeating", &Invoke).Takes({"method", "seconds", "interval"});
    t.Method(
         "CancelInvoke",
         +[](std::string_view method) {
             for (Delayed& call : Data().invokes)
                 if (IsOwnCall(call, method)) call.script.reset();
         })
        .Takes({{"method", ""}});
    t.Method(
         "IsInvoking",
         +[](std::string_view method) {
             return std::ranges::any_of(Data().invokes, [&](const Delayed& call) { return IsOwnCall(call, method); });
         })
        .Takes({{"method", ""}});
    t.Method("print", +[](Value message) { WriteToLog(EngineScripting::Options().logPrefix, message, &Log::Info); });
}

}  // namespace game
