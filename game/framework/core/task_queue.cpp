#include "game/framework/core/task_queue.h"

#include <deque>
#include <utility>

using namespace engine;

namespace game {

struct TaskQueue::State {
    struct Entry {
        Job job;
        Promise<> ended;
    };
    std::deque<Entry> waiting;
    Promise<> executing;  // completes when the job that began last has ended
    bool running = false;
};

TaskQueue::TaskQueue() : state_(std::make_shared<State>()) { state_->executing.TrySet(); }

Promise<> TaskQueue::Enqueue(Job job) {
    Promise<> ended;
    state_->waiting.push_back({std::move(job), ended});
    if (!state_->running) Run(state_).Forget();
    return ended;
}

Promise<> TaskQueue::Clear() {
    for (const State::Entry& entry : std::exchange(state_->waiting, {})) entry.ended.TryCancel();
    return state_->executing;
}

Task<> TaskQueue::Run(std::shared_ptr<State> state) {
    state->running = true;
    while (!state->waiting.empty()) {
        const State::Entry entry = std::move(state->waiting.front());
        state->waiting.pop_front();
        state->executing = entry.ended;
        std::exception_ptr failure;
        try {
            co_await entry.job();
        } catch (const Cancelled&) {
        } catch (...) {
            failure = std::current_exception();
        }
        entry.ended.TryFail(failure);
    }
    state->running = false;
}

}  // namespace game
