#pragma once

#include <map>
#include <string>

#include "engine/core/event.h"

namespace game {

// Tells in the steps of a report which screens a tester saw, and for how long.
class SnagwireCanvasWatch {
public:
    SnagwireCanvasWatch();
    ~SnagwireCanvasWatch() { FlushAll(); }

    void Tick();  // each frame

private:
    void FlushAll();

    std::map<std::string, double> since_;  // screens that are visible now, and since when
    double next_ = 0;
    engine::Subscription scene_, focus_;
};

}  // namespace game
