#include "game/scripting/host/session.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "game/scripting/embedding/exceptions.h"
#include "game/scripting/embedding/failure_line.h"
#include "game/scripting/vm/lambdas.h"

namespace game {
namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

std::shared_ptr<ModSession>& ActiveSession() {
    static auto* const session = new std::shared_ptr<ModSession>;
    return *session;
}

constexpr std::chrono::milliseconds kLongestCall{100};  // includes all that the call asks of the game

// What all scripts together may take from the game: so much of one frame, and so much of the last TimeSpent::kSeconds. Loading
// what scripts spawn may need some of it.
constexpr std::chrono::milliseconds kMostInFrame{1000}, kMostLately{2500};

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

// What the script may take from the game now: what all have left, but at least its own share. So whoever takes too much is
// stopped, and not who comes next.
ModSession::Duration ModSession::TimeLeft(const ModScript& script) const {
    const double now = clock_.UnscaledTime();
    const auto left = [count = std::ssize(scripts_)](Duration most, Duration spent, Duration ofScript) {
        return std::max(most - spent, most / count - ofScript);
    };
    return std::min(left(kMostInFrame, spent_.InFrame(now), script.spent_.InFrame(now)),
                    left(kMostLately, spent_.Lately(now), script.spent_.Lately(now)));
}

// All calls into scripts go through here. A call within another belongs to that one.
template <class F> void ModSession::Guarded(ModScriptPtr script, std::string_view method, const F& call) {
    if (!IsRunning(script)) return;
    std::optional<Share> share;
    if (!current_) share.emplace(TimeLeft(*script));

    std::exception_ptr failure;
    const ModScriptPtr before = std::exchange(current_, script);
    try {
        call();
    } catch (...) {
        failure = std::current_exception();
    }
    current_ = ended_ ? nullptr : before;
    if (failure) OnFailure(*script, failure);
    if (share) Charge(*script, method, share->watch);
}

void ModSession::Start(const ModScriptPtr& script) {
    if (!std::exchange(script->started_, true)) Guarded(script, "Start", [&] { script->behaviour.Start(); });
}

bool ModSession::IsBudgetUsedUp() const {
    return budget_ > Duration() && (used_ >= budget_ || spent_.InFrame(clock_.UnscaledTime()) >= kLongestCall);
}

void ModSession::Charge(ModScript& script, std::string_view method, const Stopwatch& watch) {
    const Duration spent = watch.Passed();
    const bool wasUsedUp = IsBudgetUsedUp();
    const double now = clock_.UnscaledTime();
    for (TimeSpent* const sum : {&spent_, &script.spent_}) sum->Add(now, spent);

    // The first call of a method fills the machine's caches.
    const bool isFirst = !method.empty() && !script.calledMethods_.contains(method);
    if (isFirst) script.calledMethods_.emplace(method);
    if (isFirst || !warmedUp_) return;
    used_ += spent - watch.InTrustedCalls();
    if (script.disabled || budget_ == Duration()) return;  // the author has just been told of something worse
    if (spent > kLongestCall)
        reporter_.Limit(&script, "slow-call", "{0} took longer than {1:0} ms, which holds up the game",
                        {std::string(method.empty() ? "a call" : method), Milliseconds(kLongestCall).count()});
    else if (!wasUsedUp && IsBudgetUsedUp())
        reporter_.Limit(
            &script, "frame-budget",
            "scripts used the {0:0.#} ms frame budget; the rest of this frame's script calls wait for the next frame",
            {Milliseconds(used_ < budget_ ? kLongestCall : budget_).count()});
}

void ModSession::OnFailure(ModScript& script, const std::exception_ptr& failure) {
    script.lastError = DescribeFailure(failure, script.path);
    reporter_.Error(script.lastError);
    if (script.disabled) return;  // a call within this one has stopped the script
    if (!IsLimitFailure(failure)) return CountError(script);
    const int line = LineOfFailure(failure);
    Stop(script,
         {.kind = "script-limit-stopped",
          .phrase = "turned off for this run: it tried to do too much at once; the other scripts keep running",
          .path = line > 0 ? fmt::format("{}({})", script.path, line) : script.path},
         true);
}

void ModSession::CountError(ModScript& script) {
    if (script.disabled) return;
    const double now = clock_.UnscaledTime();
    script.errorTimes_.push_back(now);
    std::erase_if(script.errorTimes_, [&](double time) { return now - time > options.errorWindowSeconds; });
    if (std::ssize(script.errorTimes_) < options.errorBudget) return;
    Stop(script,
         {"script-stopped",
          "stopped after {0} errors in {1:0} seconds; the other scripts keep running",
          {options.errorBudget, options.errorWindowSeconds},
          script.path},
         false);
}

void ModSession::Stop(ModScript& script, ModProblem problem, bool byLimit) {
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
