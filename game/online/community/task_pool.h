#pragma once

#include <deque>
#include <functional>
#include <memory>

#include "engine/core/event.h"
#include "engine/core/task.h"

namespace game {

// Runs only so many jobs at a time; of those that wait, the prioritised ones go first. Held by std::shared_ptr. Main thread
// only, like all tasks.
class TaskPool final : public std::enable_shared_from_this<TaskPool> {
public:
    using Job = std::function<engine::Task<>()>;

    explicit TaskPool(int taskMaxCount) : taskMaxCount_(taskMaxCount) {}

    engine::Event<> completed;  // raised when nothing is running or waiting any more

    // The job is called when its turn has come. The promise ends as it does, also with its failure.
    engine::Promise<> Enqueue(Job, bool prioritize = false);

private:
    struct InternalTaskHolder {
        Job task;
        engine::Promise<> waiter;
    };
    engine::Task<> Work(InternalTaskHolder first);

    const int taskMaxCount_;
    int workingTasks_ = 0;
    std::deque<InternalTaskHolder> queue_, priorityQueue_;
};

}  // namespace game
