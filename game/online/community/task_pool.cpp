#include "game/online/community/task_pool.h"

using namespace engine;

namespace VYRGames::CommunityContent {

Promise<> TaskPool::Enqueue(Job job, bool prioritize) {
    const Promise<> waiter;
    if (workingTasks < taskMaxCount) Work({std::move(job), waiter}).Forget();
    else (prioritize ? priorityQueue : queue).push_back({std::move(job), waiter});
    return waiter;
}

// Holds one place until nothing waits for one.
Task<> TaskPool::Work(InternalTaskHolder job) {
    workingTasks++;
    for (;;) {
        std::exception_ptr failure;
        try {
            co_await job.Task();
        } catch (...) {
            failure = std::current_exception();
        }
        if (failure) job.Waiter.TryFail(failure);
        else job.Waiter.TrySet();

        auto& waiting = priorityQueue.empty() ? queue : priorityQueue;
        if (waiting.empty()) break;
        job = std::move(waiting.front());
        waiting.pop_front();
    }
    if (--workingTasks == 0) Completed.Raise();
}

}  // namespace VYRGames::CommunityContent
