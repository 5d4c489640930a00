#pragma once

#include <cstdint>

// Functions with which the loop moves the clocks. Everybody else reads them: see time.h.
namespace engine::detail::Clock {

void BeginFrame(double seconds);
bool BeginPhysicsStep();  // false: game time has not come that far. Ends the step before
void Restart();           // puts everything back to how it is when the program starts

void SetStepped(bool);  // true: real time advances with the steps, not with the machine's clock
bool IsStepped();

void BeginLevel();

// What only scripts ask for, and so not in time.h, which nearly everything includes
double SinceLevel();    // game time
float SmoothedDelta();  // game time, without the jolts of single frames

}  // namespace engine::detail::Clock
