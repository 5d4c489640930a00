#pragma once

#include <functional>
#include <memory>

#include "engine/core/task.h"

namespace game {

// Runs jobs strictly one after the other. They run on when the queue itself is gone.
//     queue.Enqueue([this] { return LoadLevel("level_07"); });
class TaskQueue {
public:
    using Job = std::function<engine::Task<>()>;

    TaskQueue();

    // The promise completes when the job has ended, and fails if the job does. The next job runs in any case. A job that was
    // cancelled counts as completed.
    engine::Promise<> Enqueue(Job);

    // Cancels all jobs that haven't begun. The promise completes when the running job has ended.
    engine::Promise<> Clear();

private:
    struct State;
    static engine::Task<> Run(std::shared_ptr<State>);

    std::shared_ptr<State> state_;
};

}  // namespace game
