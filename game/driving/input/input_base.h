#pragma once

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "game/driving/input/pedals.h"

namespace game {
class RacingLine;

class TruckRoot;
class IRespawnMode;

// The driver of a truck, with the positions that they want the pedals to have. The truck smooths these itself. Other code
// reads the truck's own pedals, since a script may press them, too.
class InputBase : public Pedals {
public:
    float rawThrottle = 0;      // the throttle as pressed, even while it doesn't count
    float trackPercentage = 0;  // how much of the race line is done, 0 to 1
    float trackLength = 0;      // metres
    engine::Ref<RacingLine> dragRacingLine;
    IRespawnMode* gameMode = nullptr;  // puts the truck back on the track
    bool isBase = true;                // true: nobody is driving
    bool isAI = false, isInit = false;
    bool blocked = true;

    virtual ~InputBase() = default;
    virtual void Initialise(TruckRoot&) { isInit = true; }
    virtual void DeInitialise(TruckRoot&) {}
    virtual void Press(TruckRoot&, Pedals& ofTruck) { ofTruck = *this; }  // called at the start of each physics step
    // Called after Press in the same step. What it changes counts from the next step on
    virtual void ManualFixedUpdate(TruckRoot&) {}
    virtual void ManualSlowUpdate(TruckRoot&) {}  // called every 0.25 s in races
    virtual void ManualAIUpdate(TruckRoot&) {}    // called every 0.1 s

protected:
    void SetProgress(float metres) { trackPercentage = trackLength > 0 ? engine::Clamp01(metres / trackLength) : 0; }
};

// The driver of a truck that stands still.
class InputNone final : public InputBase {};

}  // namespace game
