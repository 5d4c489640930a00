#include "game/scripting/host/session.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "game/scripting/embedding/exceptions.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/lambdas.h"

namespace game {
namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

std::shared_ptr<ModSession>& ActiveSession() {
    static auto* const session = new std::shared_ptr<ModSession>;
    return *session;
}

constexpr std::chrono::milliseconds kLongestCall{100};  // includes all that the call asks of the game

// Measures what scripts have used up since the meter was made, except for calls of trusted types. While time is stepped, no
// clock moves within a frame, so the number of instructions stands for time: equal steps then give equal results.
class Meter {
    using Budget = scripting::Budget;
    using Duration = std::chrono::steady_clock::duration;

public:
    bool IsTooLong() const { return engine::Time::Real() - begun_ > std::chrono::duration<double>(kLongestCall).count(); }
    Duration Spent() const {
        constexpr std::chrono::nanoseconds kInstruction(5);
        const std::chrono::duration<double> passed(engine::Time::Real() - begun_);
        if (passed.count() == 0) return kInstruction * (Budget::worked - worked_);
        return std::chrono::duration_cast<Duration>(passed) - (Budget::TrustedTimeTotal() - trusted_);
    }

private:
    double begun_ = engine::Time::Real();
    Duration trusted_ = Budget::TrustedTimeTotal();
    int64_t worked_ = Budget::worked;
};

bool Elapses(float& sum, float dt, float period) {
    if ((sum += dt) < period) return false;
    sum = std::fmod(sum, period);
    return true;
}

}  // namespace

ModSession::ModSession(const IModClock& clock, ModReporter& reporter, ModSessionOptions options)
    : options(std::move(options)), clock_(clock), reporter_(reporter) {
    if (const Milliseconds budget(this->options.limits.frameBudgetMs); budget.count() > 0)
        budget_ = std::max(Duration(1), std::chrono::duration_cast<Duration>(budget));
}

ModSession::~ModSession() {
    for (const ModScriptPtr& script : scripts_) Silence(*script);
}

std::shared_ptr<ModSession> ModSession::Begin(const IModClock& clock, ModReporter& reporter, ModSessionOptions options) {
    if (const auto before = Active()) before->End();
    reporter.Reset();
    return ActiveSession() = std::make_shared<ModSession>(clock, reporter, std::move(options));
}

std::shared_ptr<ModSession> ModSession::Active() { return ActiveSession(); }

void ModSession::End() {
    const auto active = Active();  // keeps the session alive, since this may be the last pointer to it
    FlushDeferred();
    if (!std::exchange(isEnding_, true))
        for (std::size_t i = 0; i < scripts_.size(); i++)
            if (scripts_[i]->started_) CallOn(scripts_[i], "OnDestroy");
    if (std::exchange(ended_, true)) return;
    for (const ModScriptPtr& script : std::exchange(scripts_, {})) Silence(*script);
    sources_.clear();
    deferred_.clear();
    current_.reset();
    if (ActiveSession().get() == this) ActiveSession().reset();
}

ModScriptPtr ModSession::Add(std::string entryId, std::string path, ScriptBehaviour behaviour, bool isMode, TextMap files) {
    if (isMode && Mode()) throw engine::InvalidOperation("The session already has a mode script.");
    const ModScriptPtr script(
        new ModScript(std::move(entryId), std::move(path), std::move(behaviour), isMode, std::move(files)));
    scripts_.insert(isMode ? scripts_.begin() : scripts_.end(), script);
    return script;
}

void ModSession::Remove(ModScriptPtr script) {
    if (script && script->started_) CallOn(script, "OnDestroy");
    if (!std::erase(scripts_, script)) return;
    Silence(*script);
    std::erase_if(deferred_, [&](const Deferred& call) { return call.script == script; });
    sources_.erase(script->entryId);
}

void ModSession::Silence(const ModScript& script) {
    std::erase_if(timers_, [&](const Timer& timer) { return timer.script.get() == &script; });
    scripting::HostEventRef::EndSubscriptions(script.token_.get());
}

bool ModSession::IsRunning(const ModScriptPtr& script) const {
    return std::ranges::count(scripts_, script) && !script->disabled;
}

ModScriptPtr ModSession::Find(std::string_view entryId) const {
    const auto found = std::ranges::find(scripts_, entryId, &ModScript::entryId);
    return found == scripts_.end() ? nullptr : *found;
}

bool ModSession::ModeHas(std::string_view method, std::size_t argumentCount) const {
    return IsRunning(Mode()) && Mode()->behaviour.Has(method, argumentCount);
}

// The first call of a method fills the machine's caches, and is free.
template <class F> void ModSession::Guarded(ModScriptPtr script, std::string_view method, const F& call) {
    if (!IsRunning(script)) return;
    const bool isFirst = !method.empty() && !script->calledMethods_.contains(method);
    if (isFirst) script->calledMethods_.emplace(method);
    const bool isTimed = !isFirst && !current_ && budget_ > Duration() && warmedUp_;
    const Meter meter;

    std::exception_ptr failure;
    const ModScriptPtr before = std::exchange(current_, script);
    try {
        call();
    } catch (...) {
        failure = std::current_exception();
    }
    current_ = ended_ ? nullptr : before;
    const Duration spent = meter.Spent();
    if (failure) OnFailure(*script, failure);
    else if (isTimed && meter.IsTooLong()) {
        const ScriptArguments told{std::string(method.empty() ? "a call" : method), Milliseconds(kLongestCall).count()};
        reporter_.Limit(script.get(), "slow-call",
                        "{0} took longer than {1:0} ms, which holds up the game: it counts as an error", told);
        CountError(*script);
    }
    if (isTimed) Charge(*script, spent);
}

void ModSession::Start(const ModScriptPtr& script) {
    if (!std::exchange(script->started_, true)) Guarded(script, "Start", [&] { script->behaviour.Start(); });
}

void ModSession::Charge(const ModScript& script, Duration spent) {
    const bool wasUsedUp = IsBudgetUsedUp();
    used_ += spent;
    if (wasUsedUp || !IsBudgetUsedUp() || script.disabled) return;  // the author has just been told of something worse
    reporter_.Limit(
        &script, "frame-budget",
        "scripts used the {0:0.#} ms frame budget; the rest of this frame's script calls wait for the next frame",
        {Milliseconds(budget_).count()});
}

void ModSession::OnFailure(ModScript& script, const std::exception_ptr& failure) {
    script.lastError = DescribeFailure(failure, script.path);
    reporter_.Error(script.lastError);
    if (script.disabled) return;  // a call within this one has stopped the script
    if (IsLimitFailure(failure))
        return Stop(script,
                    {"script-limit-stopped",
                     "turned off for this run: it tried to do too much at once; the other scripts keep running"},
                    true);
    CountError(script);
}

// Counts an error of a script. A call that takes too long counts as one, too.
void ModSession::CountError(ModScript& script) {
    if (script.disabled) return;
    const double now = clock_.UnscaledTime();
    script.errorTimes_.push_back(now);
    std::erase_if(script.errorTimes_, [&](double time) { return now - time > options.errorWindowSeconds; });
    if (std::ssize(script.errorTimes_) < options.errorBudget) return;
    Stop(script,
         {"script-stopped",
          "stopped after {0} errors in {1:0} seconds; the other scripts keep running",
          {options.errorBudget, options.errorWindowSeconds}},
         false);
}

void ModSession::Stop(ModScript& script, ModProblem problem, bool byLimit) {
    problem.path = script.path;
    script.stopReason = problem;
    script.disabled = true;
    script.stoppedByLimit = byLimit;
    Silence(script);
    reporter_.Report(problem);
    scriptStopped.Raise(script);
}

void ModSession::ReportLimit(std::string kind, std::string phrase, ScriptArguments arguments) {
    reporter_.Limit(current_.get(), std::move(kind), std::move(phrase), std::move(arguments));
}

void ModSession::Dispatch(ModScriptPtr script, const std::string& method, const ScriptArguments& arguments, bool mayWait) {
    if (!IsRunning(script) || !script->behaviour.Has(method, arguments.size())) return;
    Start(script);
    if (!mayWait || current_ || (!IsBudgetUsedUp() && deferred_.empty()))
        Guarded(script, method, [&] { script->behaviour.Send(method, arguments); });
    else if (std::ssize(deferred_) < options.maxDeferredCalls) deferred_.push_back({script, method, arguments});
    else
        ReportLimit("frame-budget-backlog", "more than {0} calls waited for the frame budget; later ones were dropped",
                    {options.maxDeferredCalls});
}

void ModSession::Call(const std::string& method, const ScriptArguments& arguments) {
    const bool isLifecycle = options.lifecycleCalls.contains(method);
    if (isLifecycle) FlushDeferred();
    for (std::size_t i = 0; i < scripts_.size(); i++) Dispatch(scripts_[i], method, arguments, !isLifecycle);
}

void ModSession::CallOn(ModScriptPtr script, const std::string& method, const ScriptArguments& arguments) {
    Dispatch(std::move(script), method, arguments, false);
}

void ModSession::Run(ModScriptPtr script, const std::function<void()>& onItsBehalf) {
    Guarded(std::move(script), "", onItsBehalf);
}

void ModSession::RunNextDeferred() {
    const Deferred call = std::move(deferred_.front());
    deferred_.pop_front();
    CallOn(call.script, call.method, call.arguments);
}

void ModSession::FlushDeferred() {
    while (!deferred_.empty()) RunNextDeferred();
}

void ModSession::Update(float dt, const std::function<bool()>& isPlaying) {
    used_ = {};
    while (!deferred_.empty() && !IsBudgetUsedUp()) RunNextDeferred();
    UpdateScripts(dt);
    if (isPlaying()) {
        if (Elapses(towardsTick_, dt, options.tickSeconds)) Call("OnTick");
        if (isPlaying() && Elapses(towardsSecond_, dt, options.secondSeconds)) Call("OnSecond");
    } else {
        towardsTick_ = towardsSecond_ = 0;
    }
    warmedUp_ = true;
}

// A script that finds the budget used up goes first in the next frame.
void ModSession::UpdateScripts(float dt) {
    const std::size_t count = scripts_.size(), first = resumeAt_ < count ? resumeAt_ : 0;
    resumeAt_ = 0;
    for (std::size_t turn = 0; turn < count; turn++) {
        const std::size_t index = (first + turn) % count;
        if (index >= scripts_.size() || scripts_[index]->disabled) continue;
        if (IsBudgetUsedUp()) return void(resumeAt_ = index);
        const ModScriptPtr script = scripts_[index];
        Start(script);
        Guarded(script, "Update", [&] { script->behaviour.Update(dt); });
    }
}

void ModSession::LateUpdate() {
    for (std::size_t i = 0; i < scripts_.size(); i++)
        if (const ModScriptPtr script = scripts_[i]; script->started_ && script->behaviour.HasLateUpdate())
            Guarded(script, "LateUpdate", [&] { script->behaviour.LateUpdate(); });
}

void ModSession::FixedUpdate() {
    for (std::size_t i = 0; i < scripts_.size(); i++)
        if (const ModScriptPtr script = scripts_[i]; script->started_ && script->behaviour.HasFixedUpdate())
            Guarded(script, "FixedUpdate", [&] { script->behaviour.FixedUpdate(); });
}

bool ModSession::SourceChanged(std::string_view entryId, std::string_view source) const {
    const auto tracked = sources_.find(entryId);
    return tracked != sources_.end() && tracked->second != source;
}

bool ModSession::SourcesChanged(const std::function<const std::string*(const std::string&)>& sourceOf) const {
    return std::ranges::any_of(sources_, [&](const auto& tracked) {
        const std::string* const source = sourceOf(tracked.first);
        return source && *source != tracked.second;
    });
}

std::vector<ModScriptPtr> ModSession::FilesChanged(const std::function<const TextMap*(const std::string&)>& filesOf) const {
    std::vector<ModScriptPtr> changed;
    for (const ModScriptPtr& script : scripts_)
        if (const TextMap* files = filesOf(script->entryId); files && *files != script->files) changed.push_back(script);
    return changed;
}

ModSessionCallbacks& ModSessionCallbacks::Instance() {
    static auto* const instance = new ModSessionCallbacks;
    return *instance;
}

std::shared_ptr<void> ModSessionCallbacks::Capture() {
    const auto session = ModSession::Active();
    return session && session->Current() ? session->Current()->token_ : nullptr;
}

void ModSessionCallbacks::Invoke(const std::shared_ptr<void>& context, std::function<void()> call) {
    const auto session = ModSession::Active();
    if (!session) return;
    const auto script = std::ranges::find(session->Scripts(), context, &ModScript::token_);
    if (script != session->Scripts().end()) session->Run(*script, call);
}

}  // namespace game
