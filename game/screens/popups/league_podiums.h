#pragma once

#include "engine/core/task.h"

namespace game {
class LevelGroup;
}

// The podiums that the player has reached in leagues. Nothing here has an effect while nobody is signed in.
namespace game::GamePopups {

void RecordLeagueRun(const LevelGroup&);  // its result is asked for after the league's next reset
bool HasUnendedLeagueRun();

void PrefetchCompletedLeaguePodiums();
// Once for each player and start of the game; ends when the last one is closed. False: there was none
engine::Task<bool> ShowCompletedLeaguePopups();

}  // namespace game::GamePopups
