#include "game/framework/core/delayed.h"

#include <utility>

#include "engine/core/log.h"
#include "engine/core/maths.h"
#include "engine/core/task.h"

using namespace engine;

namespace game {

struct Delayed::State {
    std::function<void()> action;
    Routine routine;

    void Run() {
        const auto run = std::exchange(action, nullptr);
        if (!run) return;
        try {
            run();
        } catch (...) {
            Log::Exception(std::current_exception());
        }
    }
};

static Task<> After(Wait wait, std::function<void()> run) {
    co_await wait;
    run();
}

Delayed Delayed::Seconds(Behaviour& host, float seconds, std::function<void()> action) {
    Delayed delayed;
    delayed.state_ = std::make_shared<State>(std::move(action));
    delayed.state_->routine = host.StartRoutine(After(GameSeconds(seconds), [state = delayed.state_] { state->Run(); }));
    return delayed;
}

Delayed Delayed::Frames(Behaviour& host, float frames, std::function<void()> action) {
    Delayed delayed;
    delayed.state_ = std::make_shared<State>(std::move(action));
    const int count = RoundToInt(frames);
    if (count <= 0) delayed.state_->Run();
    else
        delayed.state_->routine =
            host.StartRoutine(After(engine::Frames(count), [state = delayed.state_] { state->Run(); }));
    return delayed;
}

void Delayed::Run() {
    if (!state_) return;
    state_->routine.Stop();
    state_->Run();
}

void Delayed::Cancel() {
    if (!state_) return;
    state_->routine.Stop();
    state_->action = nullptr;
}

bool Delayed::Waiting() const { return state_ && state_->action; }

}  // namespace game
