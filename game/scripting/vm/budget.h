#pragma once

#include <chrono>
#include <cstdint>
#include <string_view>

#include "engine/core/time.h"
#include "game/scripting/embedding/limits.h"

namespace game::scripting {

// What the outermost run may still use up. Outside a run nothing is counted. All failures here are limits.
class Budget {
public:
    static constexpr int MaxDepth = 100;

    static void ApplyLimits(const ScriptExecutionLimits*);  // call it when an outermost run begins; null: the defaults
    static void Lift();                                     // call it when that run ends
    static const ScriptExecutionLimits& Limits();

    // Instructions until the next look at the limit and the clock. Once either is passed it stays below 0, so that no
    // handler of the script gets to run.
    static inline int64_t fuel = INT64_MAX / 2;
    static void CheckBudget();

    using Duration = std::chrono::steady_clock::duration;

    // Measures the time that scripts take. While time is stepped, no clock moves within a frame, so the number of their
    // instructions and calls stands for it: equal steps then give equal results.
    class Stopwatch {
    public:
        Duration Passed() const;
        bool IsStepped() const { return engine::Time::Real() == begun_; }
        Duration InTrustedCalls() const { return trustedTotal - trusted_; }  // by this thread, see below

    private:
        double begun_ = engine::Time::Real();
        Duration work_ = WorkTime(), trusted_ = trustedTotal;
    };

    // The time that the runs of this thread may take together while it lives, all that they ask of the game included.
    class Share {
    public:
        explicit Share(Duration most);
        Share(const Share&) = delete;
        ~Share();

        const Duration most;
        const Stopwatch watch{};

    private:
        const Share* const before_;
    };

    // The library calls it before it goes through this many elements, so that a single call can't exceed the budget.
    static void Work(std::size_t elements) {
        if ((fuel -= int64_t(elements / 4 + 1)) < 0) CheckLimits();
    }
    static void CountAllocation(int64_t count, std::string_view what) { CountGrowth(count, count, what); }
    static void CountGrowth(int64_t newSize, int64_t added, std::string_view what);

    // Counts one level of nested calls. The library also uses it for its own recursion.
    struct Nested {
        Nested() {
            if (depth >= MaxDepth) FailTooDeep();
            depth++;
        }
        Nested(const Nested&) = delete;
        ~Nested() { depth--; }
    };
    static inline int depth = 0;

    // The time within a call into a trusted type is given back, but for the script code that it runs meanwhile. It only counts
    // for the run's share.
    class TrustedCall {
    public:
        explicit TrustedCall(const engine::TypeRecord* owner);
        TrustedCall(const TrustedCall&) = delete;
        ~TrustedCall();

    private:
        bool started_;
    };
    class TrustedPause {
    public:
        TrustedPause();
        TrustedPause(const TrustedPause&) = delete;
        ~TrustedPause();

    private:
        bool paused_;
    };

private:
    static inline thread_local Duration trustedTotal{};
    static Duration WorkTime();  // what the instructions and calls so far stand for
    static void GiveTrustedTimeBack();
    static void CheckLimits();
    [[noreturn]] static void FailTooDeep();
};

}  // namespace game::scripting
