#pragma once

#include "game/replay/director/cutting/direction.h"

// What a producer adds to the cut.
namespace game::directing {

void AddRepeats(Direction&);     // the best two moments once more, slowly, when the action is over
void AddSlowMotion(Direction&);  // on the climax, if nothing is repeated
void AddEffects(Direction&);
void HoldStartLine(Direction&);   // stretches a short wait, so that the opening title has time
void AddTransitions(Direction&);  // the logo at the start, black at the end

float LatestRepeat(const Direction&);  // instant replays come before the picture fades

}  // namespace game::directing
