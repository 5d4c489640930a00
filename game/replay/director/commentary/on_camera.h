#pragma once

#include "game/replay/director/cutting/direction.h"

namespace game::directing {

// Lets the booth speak, and fits the picture to it: the truck that a line is about is cut to, or the line is dropped; and
// instant replays wait for the end of a sentence.
void AddCommentary(Direction&);

void CutIn(std::vector<ReplayCameraRegion>& shots, const ReplayCameraRegion&);  // replaces the shots that it covers
void HoldRepeatsForVoice(ReplayEdit&, float latest);

}  // namespace game::directing
