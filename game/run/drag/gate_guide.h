#pragma once

#include "engine/core/object.h"

namespace game {

class RacingLine;
class TruckRoot;
class UIDrag;

// Shows a racer where the track goes, from green to the finish: an arrow to the next gate, and a word when they have missed one.
class GateGuide {
public:
    GateGuide(RacingLine&, UIDrag&);
    ~GateGuide();
    GateGuide(const GateGuide&) = delete;

    void AlwaysShowArrow();  // otherwise, it comes only when the view has looked elsewhere for a while
    void PointToNextGate();  // call it at each gate that the racer has passed
    void WatchForMissedGate(const TruckRoot&);

private:
    engine::Ref<RacingLine> line_;
    engine::Ref<UIDrag> display_;
    bool missed_ = false;
};

}  // namespace game
