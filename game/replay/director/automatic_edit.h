#pragma once

#include "game/replay/director/filming/film_set.h"

namespace game::directing {

// All that a replay gets when nobody edits it: the director's cut, a song, which is always the same for one recording, and
// comments that weren't heard in the last replays.
void MakeEdit(FilmSet&, ReplayEdit&, float start, float end);

}  // namespace game::directing
