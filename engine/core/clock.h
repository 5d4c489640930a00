#pragma once

#include <cstdint>

// How the loop moves the clocks. Everybody else reads them: see time.h.
namespace engine::detail::Clock {

void BeginFrame(double seconds);
bool BeginPhysicsStep();  // false: game time has not come that far. Ends the step before
void Restart();           // everything as at the start of the program

void SetStepped(bool);  // real time follows the steps
bool IsStepped();

}  // namespace engine::detail::Clock
