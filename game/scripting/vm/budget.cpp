#include "game/scripting/vm/budget.h"

#include <algorithm>
#include <optional>

#include "engine/core/time.h"
#include "game/scripting/vm/errors.h"

namespace game::scripting {
namespace {

// While time is stepped this stands still within a frame: how fast a machine is must not change what a script does.
struct Clock : std::chrono::steady_clock {
    static time_point now() {
        return time_point(std::chrono::duration_cast<duration>(std::chrono::duration<double>(engine::Time::Real())));
    }
};

// the most time that trusted calls of one run may take. Loading what a script spawns may need some of it
constexpr std::chrono::seconds kMostTrusted(1);

const ScriptExecutionLimits& Defaults() {
    static const ScriptExecutionLimits* const defaults = new ScriptExecutionLimits;
    return *defaults;
}

struct Run {
    const ScriptExecutionLimits* limits = nullptr;  // null between runs
    int64_t instructionLimit = 0, checkInterval = 0;
    int64_t nextCheckAt = 0;  // the count at which the fuel is 0
    int64_t allocated = 0;
    std::optional<Clock::time_point> deadline{};
    bool overdue = false;
    std::optional<Clock::time_point> trustedSince{};  // empty also while it is paused
    Clock::duration trusted{};
    bool inTrustedCall = false;
} run;

thread_local Clock::duration trustedTotal{};

void GiveTrustedTimeBack() {
    const Clock::duration spent = Clock::now() - *std::exchange(run.trustedSince, std::nullopt);
    run.trusted += spent;
    if (run.trusted > kMostTrusted) Budget::fuel = std::min<int64_t>(Budget::fuel, -1);
    trustedTotal += spent;
    if (run.deadline) *run.deadline += spent;
}

}  // namespace

void Budget::ApplyLimits(const ScriptExecutionLimits* given) {
    const ScriptExecutionLimits& limits = given ? *given : Defaults();
    run = {.limits = &limits,
           .instructionLimit = limits.maxInstructions > 0 ? limits.maxInstructions : Defaults().maxInstructions,
           .checkInterval =
               limits.wallClockCheckInterval > 0 ? limits.wallClockCheckInterval : Defaults().wallClockCheckInterval};
    if (limits.wallClockBudgetMs > 0)
        run.deadline = Clock::now() + std::chrono::duration_cast<Clock::duration>(
                                          std::chrono::duration<double, std::milli>(limits.wallClockBudgetMs));
    fuel = run.nextCheckAt = std::min(run.checkInterval, run.instructionLimit);
}

void Budget::Lift() {
    worked += run.nextCheckAt - fuel;
    run = {};
    fuel = INT64_MAX / 2;
}

const ScriptExecutionLimits& Budget::Limits() { return run.limits ? *run.limits : Defaults(); }

void Budget::CheckLimits() {
    const int64_t count = run.nextCheckAt - fuel;
    if (count > run.instructionLimit) FailLimit("script instruction budget exceeded ({} ops)", run.instructionLimit);
    if (run.trusted > kMostTrusted) FailLimit("script kept the game busy for too long");
    run.overdue = run.overdue || (run.deadline && Clock::now() > *run.deadline);
    if (run.overdue) FailLimit("script wall-clock budget exceeded ({} ms per callback)", run.limits->wallClockBudgetMs);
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
    run.trustedSince = Clock::now();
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
    if (paused_) run.trustedSince = Clock::now();
}

std::chrono::steady_clock::duration Budget::TrustedTimeTotal() { return trustedTotal; }

}  // namespace game::scripting
