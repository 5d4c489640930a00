#pragma once

#include <span>
#include <vector>

#include "game/replay/director/filming/film_set.h"

// Improves a list of shots, so that it looks as if somebody had cut it by hand.
namespace game::directing {

// If a shot loses its truck, it ends there, and a better shot takes over.
void CutBeforeTrucksLeave(const FilmSet&, std::vector<ReplayCameraRegion>& shots);

std::vector<Bar> MusicBars(const ReplayEdit&, float start, float end);  // sorted by time

// A cut moves to a beat within reach; one into a moment prefers the first beat of a bar.
void SnapCutsToBeats(std::span<ReplayCameraRegion> shots, std::span<const float> beats, std::span<const Bar>);

}  // namespace game::directing
