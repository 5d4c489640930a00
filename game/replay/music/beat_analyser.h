#pragma once

#include <span>

#include "game/replay/music/music_catalog.h"

namespace game::ReplayBeatAnalyser {

// Tempo, beats, bars, intro and outro of music in four-four time that keeps its tempo. The samples are one channel at
// 22,050 Hz. About a second for a song; any thread. Address and title stay empty.
ReplayMusicCatalog::Song Analyse(std::span<const float> samples, float duration);

// Like Analyse, but without guessing. For our own songs: their tempo is known, and they begin with a bar.
ReplayMusicCatalog::Song AnalyseScored(std::span<const float> samples, float duration, float bpm);

}  // namespace game::ReplayBeatAnalyser
