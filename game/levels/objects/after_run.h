#pragma once

#include <functional>

#include "engine/core/event.h"
#include "engine/core/task.h"

namespace game {

// Puts back what a run has changed, for as long as it lives: at once when test play ends; and when a run begins anew, after
// the next physics step, by which the truck is out of the way.
class AfterEachRun {
public:
    void Do(std::function<void()> putBack);

private:
    static engine::Task<> AfterStep(std::function<void()>);

    engine::Subscription ended_, restarted_;
    engine::Task<> waiting_;
};

}  // namespace game
