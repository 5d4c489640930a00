#pragma once

#include "engine/core/maths.h"
#include "engine/input/key.h"

// The present state of keys, sticks and pointers, even if other code has consumed them. For code that takes over a whole
// device for a while.
namespace game::Hands {

enum class Stick { Left, Right };

bool Hold(engine::Key);  // whether this key is held, or this button on any pad
// Whether this button of a pad went down in this frame. Sticks only count upright, since drivers press them in by accident
bool Presses(engine::Key);
engine::Vec2 PadStick(Stick = Stick::Left);  // up is positive; zero while the stick rests

// Cross: only the cross. Pad: also the left stick. All: also the arrow keys and W, A, S and D
enum class Sticks { Cross, Pad, All };
engine::Vec2 AnyStick(Sticks = Sticks::All);
bool AnyWayIsHeld();  // by any of them. Opposite ones, such as the brake and the throttle, don't cancel out here
void TakeSticks(Sticks = Sticks::All);  // hides these sticks from all other code in this frame

}  // namespace game::Hands
