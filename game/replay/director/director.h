#pragma once

#include <set>
#include <string>

#include "game/replay/director/filming/film_set.h"

namespace game::directing {

// Remembers what the commentators have said, so that they don't repeat themselves.
struct VoiceMemory {
    std::set<std::string> usedLines, heard;  // used in this show: dialogues, and the keys of their recordings
    std::set<std::string> recent;            // keys of takes in the replays before
};

// Turns the recording from start to end into a broadcast. The edit's cameras, speeds and crowd are replaced, and all that is
// marked `Auto`; the rest stays, and its music sets the rhythm. An edit without a trim loses its dead ends.
void Direct(FilmSet&, VoiceMemory&, ReplayEdit&, float start, float end);

// The time that is reached after so many seconds of playback, forwards or backwards, but not past the limit. Instant replays
// do not count.
float ShiftPlayback(const ReplayEdit&, float from, float seconds, float limit);

std::string RoundTitle(const ReplayMeta&, int fallback);  // the round's name, or "ROUND 2"

}  // namespace game::directing
