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

    // What it gives ends with the job: it fails with it too, but the next one still runs. A job that stops because it was
    // cancelled has ended well.
    engine::Promise<> Enqueue(Job);

    // Drops all jobs that have not begun: they end cancelled. What it gives ends with the one that runs.
    engine::Promise<> Clear();

private:
    struct State;
    static engine::Task<> Run(std::shared_ptr<State>);

    std::shared_ptr<State> state_;
};

}  // namespace game
