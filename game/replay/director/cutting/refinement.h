#pragma once

#include <span>
#include <vector>

#include "game/replay/director/filming/film_set.h"

// What makes a list of shots look cut by hand.
namespace game::directing {

// Where a shot loses its truck it ends, and a better one goes on.
void CutBeforeTrucksLeave(const FilmSet&, std::vector<ReplayCameraRegion>& shots);

std::vector<Bar> MusicBars(const ReplayEdit&, float start, float end);  // by time

// A cut moves to a beat within reach; one into a moment prefers the first beat of a bar.
void SnapCutsToBeats(std::span<ReplayCameraRegion> shots, std::span<const float> beats, std::span<const Bar>);

}  // namespace game::directing
