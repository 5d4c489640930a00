#pragma once

#include <utility>

#include "engine/core/time.h"

namespace engine {

// A key or an action: on or off. Each change is told once to frames and once to physics steps, whether a frame holds no step
// or several: the next step that begins takes what happened since the last one.
class Switch {
public:
    // In physics steps also true if it was on only for a moment since the last step
    bool On() const { return on_ || (step_.on && Time::InPhysicsStep()); }
    bool WentOn() const { return Changes().on; }
    bool WentOff() const { return Changes().off; }

    void BeginFrame(bool on, bool gameStands) {
        frame_ = isQuiet_ ? Edges() : Edges{on && !on_, on_ && !on};
        on_ = on;
        isQuiet_ &= on;
        if (gameStands) waiting_ = {};  // what is pressed in a pause must not act when the game goes on
        else waiting_ = {waiting_.on || frame_.on, waiting_.off || frame_.off};
    }
    void BeginStep() { step_ = std::exchange(waiting_, {}); }
    void Silence() { *this = {}; }
    void Cover() {  // reads as off for the rest of the frame. If the key stays down, neither that nor its release counts
        const bool isQuiet = on_ || isQuiet_;
        Silence();
        isQuiet_ = isQuiet;
    }

private:
    struct Edges {
        bool on = false, off = false;
    };
    const Edges& Changes() const { return Time::InPhysicsStep() ? step_ : frame_; }

    bool on_ = false, isQuiet_ = false;
    Edges frame_, waiting_, step_;
};

}  // namespace engine
