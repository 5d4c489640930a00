#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/time.h"

namespace game {

// The cost of the last frame on the main thread: physics, component updates, and memory allocated by `new`.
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
    double begun_ = 0;  // when the present stage began
    int64_t allocated_ = 0;
    std::vector<engine::Subscription> around_;
};

}  // namespace game
