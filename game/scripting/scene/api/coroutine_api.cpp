#include <algorithm>

#include "engine/core/lifecycle.h"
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

constexpr int kMaxWaiting = 256;  // the most coroutines, and the most delayed calls, that wait for one script

// A coroutine that does nothing but wait for this, for scripts that await it.
Value AwaiterOf(const Value& waitedFor);

struct WaitForSeconds {
    explicit WaitForSeconds(float seconds = 0) : seconds(seconds) {}
    static void Describe(Type<WaitForSeconds>& t) {
        t.Name("Engine.WaitForSeconds").Module("Engine").Constructor<float>();
        t.Method("GetAwaiter", [](WaitForSeconds& self) { return AwaiterOf(Value(self)); });
    }
    float seconds;
};

struct CustomWait : std::enable_shared_from_this<CustomWait> {
    explicit CustomWait(std::function<bool()> keepWaiting) : keepWaiting(std::move(keepWaiting)) {}
    virtual ~CustomWait() = default;
    static void Describe(Type<CustomWait>& t) {
        t.Name("Engine.CustomWait").Module("Engine");
        t.Method("GetAwaiter", [](CustomWait& self) { return AwaiterOf(ValueOf(self.shared_from_this())); });
    }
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
    static void Describe(Type<ScriptCoroutine>& t) {
        t.Name("Engine.Coroutine").Module("Engine");
        t.Method("GetAwaiter", [](ScriptCoroutine& self) { return AwaiterOf(ValueOf(self.shared_from_this())); });
    }

    bool IsDone() const { return !script; }
    void End() {
        script.reset(), stack.clear(), wait.reset(), awaited.reset(), finished = {};
    }  // all cleared, since the script may hold this object, which holds the script
    void WaitFor(const Value& yielded) {
        if (const auto* seconds = yielded.As<WaitForSeconds>()) resumeAt = Time::Now() + seconds->seconds;
        if (auto* custom = yielded.To<CustomWait>()) wait = custom->shared_from_this();
        if (auto* other = yielded.To<ScriptCoroutine>()) awaited = other->weak_from_this();
    }

    ModScriptPtr script;
    std::vector<ScriptEnumerator> stack;
    double resumeAt = 0;
    std::shared_ptr<CustomWait> wait;
    std::weak_ptr<ScriptCoroutine> awaited;
    std::string method{};  // name of the method, if it was started by name
    std::function<void()> finished{};
};
using Coroutine = std::shared_ptr<ScriptCoroutine>;

// A delayed call, or with an object a delayed destruction.
struct Delayed {
    ModScriptPtr script;  // null: the call is over
    double due;
    float interval = 0;
    std::string method{};
    Ref<Object> doomed{};
};

struct State {
    std::vector<Coroutine> coroutines;
    std::vector<Delayed> destroys, invokes;
};
State& Data() {
    static auto* const state = new State;
    return *state;
}

// The current script, or null if it already has as many of these waiting as it may.
ModScriptPtr WithRoomIn(const auto& waiting, auto scriptOf) {
    const ModScriptPtr script = CurrentScript();
    if (!script)
        throw InvalidOperation("Coroutines and delayed calls work only in the methods of game mode and mod scripts.");
    if (std::ranges::count(waiting, script, scriptOf) < kMaxWaiting) return script;
    ReportLimit("waiting-count", "at most {0} coroutines or delayed calls can wait at once", {kMaxWaiting});
    return nullptr;
}

// The script may stop the coroutine from within, at any of its calls.
void Step(const Coroutine& coroutine) try {
    while (!coroutine->stack.empty()) {
        const ScriptEnumerator top = coroutine->stack.back();
        const bool moved = top.MoveNext();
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
        coroutine->WaitFor(yielded);
        return;
    }
    const std::function<void()> finished = coroutine->finished;
    coroutine->End();
    if (finished) finished();
} catch (...) {
    coroutine->End();
    throw;
}

void StepIfReady(const Coroutine& coroutine) {
    const Coroutine awaited = coroutine->awaited.lock();
    if (!Time::Reached(coroutine->resumeAt) || (awaited && !awaited->IsDone())) return;
    if (const auto wait = coroutine->wait; wait && wait->keepWaiting()) return;
    coroutine->wait.reset();
    Step(coroutine);
}

Coroutine Begin() {
    std::erase_if(Data().coroutines, std::mem_fn(&ScriptCoroutine::IsDone));
    const auto coroutine = std::make_shared<ScriptCoroutine>();
    coroutine->script = WithRoomIn(Data().coroutines, &ScriptCoroutine::script);
    if (coroutine->IsDone()) return nullptr;
    Data().coroutines.push_back(coroutine);
    return coroutine;
}

// Takes what a method with 'yield return' gives, or the name of such a method.
Coroutine Start(Value routine) {
    const auto* const named = routine.As<std::string>();
    const std::string method = named ? *named : "";
    if (named) {
        const ModScriptPtr script = CurrentScript();
        if (!script || !script->behaviour.Has(method, 0))
            throw ArgumentError("StartCoroutine: the script has no method '" + method + "' without parameters.", "routine");
        routine = script->behaviour.instance.Call(method);
    }
    const std::optional<ScriptEnumerator> body = ScriptEnumerator::From(routine);
    if (!body) throw ArgumentError("StartCoroutine needs what a method with 'yield return' gives.", "routine");
    const Coroutine coroutine = Begin();
    if (!coroutine) return nullptr;
    coroutine->method = method;
    coroutine->stack = {*body};
    Step(coroutine);
    return coroutine;
}

void Stop(const Value& which) {
    const auto* const method = which.As<std::string>();
    const auto* const one = which.To<ScriptCoroutine>();
    for (const Coroutine& coroutine : std::vector(Data().coroutines))
        if (coroutine->script == CurrentScript() && (method ? coroutine->method == *method : coroutine.get() == one))
            coroutine->End();
}

Coroutine BeginForAwait(std::function<void()> finished) {
    const Coroutine coroutine = Begin();
    if (!coroutine) throw InvalidOperation("Too many coroutines wait already.");
    coroutine->finished = std::move(finished);
    return coroutine;
}

Value AwaiterOf(const Value& waitedFor) {
    const ScriptTask task;
    BeginForAwait([task] {
        if (!task.IsCompleted()) task.SetResult();
    })->WaitFor(waitedFor);
    return task.AsValue();
}

void ServeAsyncMethods() {
    ScriptAsyncBuilder::coroutinePump = [](const ScriptEnumerator& body, std::function<void()> finished) {
        const Coroutine coroutine = BeginForAwait(std::move(finished));
        coroutine->stack = {body};
        Step(coroutine);
    };
    ScriptAsyncBuilder::unobserved = [](const std::exception_ptr& failure) {
        const auto session = ModSession::Active();
        if (session && session->Current()) session->Run(session->Current(), [&] { std::rethrow_exception(failure); });
    };
}
const StartupHook hook{Startup::BeforeFirstScene, &ServeAsyncMethods};

void Invoke(std::string method, float seconds, float interval) {
    if (std::ssize(Data().invokes) > kMaxWaiting * 64)  // cancelled ones stay until the next frame
        throw ScriptRuntimeException::Limit("script made too many delayed calls in one frame");
    if (ModScriptPtr script = WithRoomIn(Data().invokes, &Delayed::script))
        Data().invokes.push_back({std::move(script), Time::Now() + seconds, interval, std::move(method)});
}

// An empty name matches every call of the script.
bool IsOwnCall(const Delayed& call, std::string_view method) {
    return call.script && call.script == CurrentScript() && (method.empty() || call.method == method);
}

// Runs only what was due at the start. Otherwise, a routine that adds itself again would never let the frame end.
void RunDue(ModSession& session, std::vector<Delayed>& all) {
    for (std::size_t i = 0, count = all.size(); i < std::min(count, all.size()); i++) {
        if (!session.IsRunning(all[i].script)) all[i].script.reset();
        if (!all[i].script || !Time::Reached(all[i].due)) continue;
        const Delayed due = all[i];
        if (due.interval > 0) all[i].due = Time::Now() + due.interval;
        else all[i].script.reset();
        if (due.doomed.IsNull()) session.CallOn(due.script, due.method);
        else session.Run(due.script, [&] { ObjectApi::DestroyForScript(due.doomed.Get()); });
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
}

void CoroutineApi::Clear() {
    for (const Coroutine& coroutine : std::exchange(Data(), {}).coroutines) coroutine->End();
}

void CoroutineApi::Describe(Type<CoroutineApi>& t) {
    t.Name("VYRGames.Scripting.Engine.ScriptApi.CoroutineApi");
    t.Method("StartCoroutine", &Start).Takes({"routine"});
    t.Method("StopCoroutine", &Stop).Takes({"which"});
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
