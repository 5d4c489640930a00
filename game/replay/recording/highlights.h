#pragma once

#include "game/replay/recording/replay_recording.h"

// The moments worth showing: the player's long jumps, flips and top speed, and anybody's hard hits and wrecks.
namespace game::ReplayHighlights {

void Compute(ReplayRecording&);  // sets `highlights` and `highlightScore` of its meta data

void FindAirAndFlips(const ReplayRecording&, int truck, std::vector<ReplayHighlight>& found);
void FindTopSpeed(const ReplayRecording&, int truck, std::vector<ReplayHighlight>& found);
void FindEvents(const ReplayRecording&, std::vector<ReplayHighlight>& found);
void Merge(std::vector<ReplayHighlight>& byTime);  // joins neighbours of the same kind and truck that lie close together

}  // namespace game::ReplayHighlights
