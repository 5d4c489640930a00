#pragma once

#include <string_view>

#include "game/replay/director/director.h"

// A show is directed round by round, each in its own times and truck numbers, and then joined.
namespace game::directing {

ReplayEdit RoundEdit(ReplayEdit show, float offset);  // with the show's settings and music, and none of its items

// Only the first round keeps its opening, and only the last one its ending.
void Splice(ReplayEdit& show, ReplayEdit part, const ReplayRound&, bool first, bool last, std::string_view eventName);

// Adds a dip to black at `at`, and then a card with the round and its rival.
void AddRoundBreak(ReplayEdit& show, const ReplayRound&, int index, float at, float showStart);

}  // namespace game::directing
