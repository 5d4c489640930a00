#pragma once

#include "engine/core/maths.h"
#include "engine/input/key.h"

// What lies in the player's hands now, also when somebody has consumed it: for those who take a whole device for a while.
namespace game::Hands {

enum class Stick { Left, Right };

bool Hold(engine::Key);                      // a key, or a button of any pad
engine::Vec2 PadStick(Stick = Stick::Left);  // up is positive; zero while it rests

enum class Sticks { Cross, Pad, All };  // the cross; with the left stick; with the arrows and W, A, S and D, too
engine::Vec2 AnyStick(Sticks = Sticks::All);
void TakeSticks(Sticks = Sticks::All);  // in this frame nobody else hears of those

}  // namespace game::Hands
