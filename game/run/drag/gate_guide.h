#pragma once

#include <cmath>

#include "engine/core/object.h"

namespace game {

class RacingLine;
class TruckRoot;

// Shows a racer where the track goes, from green to the finish: an arrow to the next gate, and a word when they have missed one.
class GateGuide {
public:
    explicit GateGuide(RacingLine&);
    ~GateGuide();
    GateGuide(const GateGuide&) = delete;

    void AlwaysShowArrow();                     // otherwise, it comes only when the view has looked elsewhere for a while
    void PointToNextGate();                     // call it at each gate that the racer has passed
    void WatchForMissedGate(const TruckRoot&);  // call it a few times a second

private:
    engine::Ref<RacingLine> line_;
    double missedAt_ = -INFINITY;  // when the racer was last seen behind a gate that they have missed
};

}  // namespace game
