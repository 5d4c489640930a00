#include "engine/scene/timed_calls.h"

#include <algorithm>
#include <functional>

#include "engine/core/log.h"
#include "engine/core/time.h"

namespace engine {

TimedCalls& TimedCalls::Get() {
    static TimedCalls& calls = *new TimedCalls;
    return calls;
}

void TimedCalls::Push(const Call& call) {
    calls_.push_back(call);
    std::ranges::push_heap(calls_, std::greater());
}

void TimedCalls::Add(Behaviour& receiver, Method method, double after, double every) {
    constexpr double kShortest = 0.001;  // as exact as Time::Reached. Shorter intervals might never catch up with the clock
    const double interval = every > 0 ? std::max(every, kShortest) : 0;
    const Call call{Time::Now() + (after > 0 ? after : 0), interval, ++lastNumber_, &receiver, method};
    if (running_) added_.push_back(call);
    else Push(call);
}

void TimedCalls::Remove(const Behaviour& receiver, Method method) {
    const auto remove = [&](Call& call) {
        if (call.receiver.Get() == &receiver && (!method || call.method == method)) call.method = nullptr;
    };
    std::ranges::for_each(calls_, remove);
    std::ranges::for_each(added_, remove);
}

void TimedCalls::Run() {
    running_ = true;
    while (!calls_.empty() && Time::Reached(calls_.front().time)) {
        std::ranges::pop_heap(calls_, std::greater());
        Call call = calls_.back();
        calls_.pop_back();
        Behaviour* const receiver = call.receiver.Get();
        if (!call.method || !receiver) continue;

        const Method method = call.method;
        call.time += call.every;
        if (call.every) Push(call);  // before the call, so that the method can cancel it
        try {
            (receiver->*method)();
        } catch (...) {
            Log::Exception(std::current_exception(), receiver);
        }
    }
    running_ = false;
    for (const Call& call : added_) Push(call);
    added_.clear();
}

}  // namespace engine
