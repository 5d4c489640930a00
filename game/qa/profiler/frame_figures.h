#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/time.h"

namespace game {

// What the last frame took on the main thread: its physics, the updates of its components, and memory by `new`.
class FrameFigures {
public:
    struct Frame {
        double physicsMs = 0, updateMs = 0;
        int64_t bytes = 0;
    };

    FrameFigures();

    const Frame& Last() const { return last_; }

private:
    void Watch(engine::Stage, double Frame::* milliseconds);

    Frame last_, current_;
    double begun_ = 0;  // the stage that runs
    int64_t allocated_ = 0;
    std::vector<engine::Subscription> around_;
};

}  // namespace game
