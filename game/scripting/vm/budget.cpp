#include "game/scripting/vm/budget.h"

#include <time.h>

#include <algorithm>
#include <optional>

#include "engine/core/time.h"
#include "game/scripting/vm/errors.h"

namespace game::scripting {
namespace {

using Duration = Budget::Duration;

// What trusted calls may add to the time of a run that has no share
constexpr std::chrono::seconds kMostTrusted(1);

// What these stand for while time is stepped
constexpr std::chrono::nanoseconds kInstruction(5), kTrustedCall(10'000);

const ScriptExecutionLimits& Defaults() {
    static const ScriptExecutionLimits* const defaults = new ScriptExecutionLimits;
    return *defaults;
}

struct Run {
    const ScriptExecutionLimits* limits = nullptr;  // null between runs
    int64_t instructionLimit = 0, checkInterval = 0;
    int64_t nextCheckAt = 0;  // the count at which the fuel is 0
    int64_t allocated = 0;
    Budget::Stopwatch watch{};
    Duration share = Duration::max(), ownTime = share;  // the most that it may take with trusted calls, and without them
    bool usedShare = false, usedOwnTime = false;
    std::optional<Duration> seemedSlowAt{};
    std::optional<Duration> trustedSince{};  // by the watch. Empty also while it is paused
    bool inTrustedCall = false;
} run;

thread_local const Budget::Share* shared = nullptr;
int64_t instructions = 0, trustedCalls = 0;  // the instructions of all runs that have ended, and all calls

// Another program may have had the processor meanwhile. So whoever seems too slow gets the same time once more, and this time
// the processor's counts.
bool WasBusy() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    const Duration spent =
        std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec) - run.watch.InTrustedCalls();
    if (!run.seemedSlowAt) run.seemedSlowAt = spent;
    return spent - *run.seemedSlowAt > run.ownTime;
}

}  // namespace

Duration Budget::WorkTime() {
    const int64_t now = run.limits ? run.nextCheckAt - fuel : 0;
    return kInstruction * (instructions + now) + kTrustedCall * trustedCalls;
}

Duration Budget::Stopwatch::Passed() const {
    const std::chrono::duration<double> passed(engine::Time::Real() - begun_);
    return passed.count() > 0 ? std::chrono::duration_cast<Duration>(passed) : WorkTime() - work_;
}

Budget::Share::Share(Duration most) : most(most), before_(std::exchange(shared, this)) {}
Budget::Share::~Share() { shared = before_; }

void Budget::GiveTrustedTimeBack() {
    trustedCalls++;
    const Duration passed = run.watch.Passed();
    trustedTotal += passed - *std::exchange(run.trustedSince, std::nullopt);
    if (passed > run.share) fuel = std::min<int64_t>(fuel, -1);
}

void Budget::ApplyLimits(const ScriptExecutionLimits* given) {
    const ScriptExecutionLimits& limits = given ? *given : Defaults();
    run = {.limits = &limits,
           .instructionLimit = limits.maxInstructions > 0 ? limits.maxInstructions : Defaults().maxInstructions,
           .checkInterval =
               limits.wallClockCheckInterval > 0 ? limits.wallClockCheckInterval : Defaults().wallClockCheckInterval};
    fuel = run.nextCheckAt = std::min(run.checkInterval, run.instructionLimit);
    if (limits.wallClockBudgetMs > 0) {
        run.ownTime =
            std::chrono::duration_cast<Duration>(std::chrono::duration<double, std::milli>(limits.wallClockBudgetMs));
        run.share = run.ownTime + kMostTrusted;
    }
    if (!shared) return;
    run.share = shared->most - shared->watch.Passed();
    if (run.share < Duration()) fuel = -1;  // or runs too short for a look at the clock could follow each other for ever
}

void Budget::Lift() {
    instructions += run.nextCheckAt - fuel;
    run = {};
    fuel = INT64_MAX / 2;
}

const ScriptExecutionLimits& Budget::Limits() { return run.limits ? *run.limits : Defaults(); }

void Budget::CheckLimits() {
    const int64_t count = run.nextCheckAt - fuel;
    if (count > run.instructionLimit) FailLimit("script instruction budget exceeded ({} ops)", run.instructionLimit);
    const Duration passed = run.watch.Passed();
    run.usedShare |= passed > run.share;
    run.usedOwnTime |= passed - run.watch.InTrustedCalls() > run.ownTime && (run.watch.IsStepped() || WasBusy());
    if (run.usedShare) FailLimit("script kept the game busy for too long");
    if (run.usedOwnTime) FailLimit("script wall-clock budget exceeded ({} ms per callback)", run.limits->wallClockBudgetMs);
    run.nextCheckAt = std::min(count + run.checkInterval, run.instructionLimit);
    fuel = run.nextCheckAt - count;
}

void Budget::CheckBudget() {
    CheckLimits();
    Heap::CollectIfGrown();
}

void Budget::CountGrowth(int64_t newSize, int64_t added, std::string_view what) {
    if (!run.limits || added <= 0) return;
    const int64_t most = run.limits->maxAllocationElements, total = run.limits->maxTotalAllocationElements;
    if (most > 0 && newSize > most)
        FailLimit("script allocation too large: {} of {} elements exceeds the per-allocation limit of {}", what, newSize,
                  most);
    if (__builtin_add_overflow(run.allocated, added, &run.allocated)) run.allocated = INT64_MAX;
    if (total > 0 && run.allocated > total)
        FailLimit("script allocation budget exceeded: {} elements allocated this callback (limit {})", run.allocated, total);
    fuel -= std::min<int64_t>(added, INT32_MAX) / 16;
}

void Budget::FailTooDeep() { FailLimit("script call depth limit exceeded ({})", MaxDepth); }

Budget::TrustedCall::TrustedCall(const engine::TypeRecord* owner)
    : started_(!run.inTrustedCall && Limits().trustedHostTypes.contains(owner)) {
    if (!started_) return;
    run.inTrustedCall = true;
    run.trustedSince = run.watch.Passed();
}

Budget::TrustedCall::~TrustedCall() {
    if (!started_) return;
    if (run.trustedSince) GiveTrustedTimeBack();
    run.inTrustedCall = false;
}

Budget::TrustedPause::TrustedPause() : paused_(run.trustedSince) {
    if (paused_) GiveTrustedTimeBack();
}

Budget::TrustedPause::~TrustedPause() {
    if (paused_) run.trustedSince = run.watch.Passed();
}

}  // namespace game::scripting
