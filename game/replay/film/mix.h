#pragma once

#include "game/replay/edit/replay_edit.h"

// The parts of an edit that go into a film, as the player has chosen.
namespace game::ReplayFilm {

// The layers of a film's sound, which can have a file each.
enum class Stem { None = 0, Game = 1, Music = 2, Effects = 4, Voice = 8, Crowd = 16 };
using Stems = int;  // a sum of Stems
inline constexpr Stems AllStems = 31;

struct StemFile {
    Stem stem;
    const char* file;
};
inline constexpr StemFile StemFiles[] = {{Stem::Game, "audio_game.wav"},
                                         {Stem::Music, "audio_music.wav"},
                                         {Stem::Effects, "audio_sfx.wav"},
                                         {Stem::Voice, "audio_commentary.wav"},
                                         {Stem::Crowd, "audio_crowd.wav"}};

Stems MixOf(const ReplayExportLayers&);
bool Carries(const ReplayEdit&, Stem);  // whether the edit has any sound for this layer
// the edit that is to be played. `dry`: the music isn't lowered under other sounds
ReplayEdit Mixed(const ReplayEdit&, Stems audio, bool dry);

}  // namespace game::ReplayFilm
