#pragma once

#include "game/replay/director/cutting/direction.h"

// Adds to the cut what a producer would: instant replays, slow motion, effects and transitions.
namespace game::directing {

void AddRepeats(Direction&);     // the best two moments once more, slowly, when the action is over
void AddSlowMotion(Direction&);  // slows down the climax, unless there are instant replays
void AddEffects(Direction&);
void HoldStartLine(Direction&);   // stretches a short wait, so that the opening title has time
void AddTransitions(Direction&);  // the logo at the start, black at the end

float LatestRepeat(const Direction&);  // the latest time for instant replays, which must come before the picture fades

}  // namespace game::directing
