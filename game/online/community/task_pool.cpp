#include "game/online/community/task_pool.h"

using namespace engine;

namespace game {

Promise<> TaskPool::Enqueue(Job job, bool prioritize) {
    const Promise<> waiter;
    if (workingTasks_ < taskMaxCount_) Work({std::move(job), waiter}).Forget();
    else (prioritize ? priorityQueue_ : queue_).push_back({std::move(job), waiter});
    return waiter;
}

// Takes one place in the pool, and runs waiting jobs in it until there are none.
Task<> TaskPool::Work(InternalTaskHolder job) {
    workingTasks_++;
    for (;;) {
        std::exception_ptr failure;
        try {
            co_await job.task();
        } catch (...) {
            failure = std::current_exception();
        }
        if (failure) job.waiter.TryFail(failure);
        else job.waiter.TrySet();

        auto& waiting = priorityQueue_.empty() ? queue_ : priorityQueue_;
        if (waiting.empty()) break;
        job = std::move(waiting.front());
        waiting.pop_front();
    }
    if (--workingTasks_ == 0) completed.Raise();
}

}  // namespace game
