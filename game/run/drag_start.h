#pragma once

#include <optional>

#include "engine/core/object.h"

namespace game {

class TruckRoot;
class InputiPhone;
class UIDrag;

// Judges the foot on the throttle around the green light. Who presses before it has to wait, and who presses just after it gets
// a boost. Hardly anybody manages that by hand, so "BAD TIMING!" is only for those who are far slower. Times are seconds of
// whatever clock the race goes by.
class DragStart {
public:
    enum class News { None, TooEarly, Reaction, Boost, Slow };

    DragStart(TruckRoot&, InputiPhone& driver);
    ~DragStart();  // ends the boost
    DragStart(const DragStart&) = delete;

    void Green(double now);
    // Call it in each physics step, from the countdown on. It also shows the driver the result
    News Step(double now, UIDrag&);
    void Block(double now, float seconds);        // blocks the throttle for so many seconds, as after a respawn
    float Reaction() const { return reaction_; }  // seconds after green. 0: not yet. Below 0: too early

private:
    News Judge(double now);

    engine::Ref<TruckRoot> truck_;
    InputiPhone& driver_;
    std::optional<double> green_, blockedUntil_, boostUntil_;
    float reaction_ = 0;
    bool mayBoost_ = false, isJudged_ = false;
};

}  // namespace game
