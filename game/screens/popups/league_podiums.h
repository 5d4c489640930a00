#pragma once

#include "engine/core/task.h"

namespace game {
class LevelGroup;
}

// The podiums that the player has reached in leagues. All of it is for whoever is signed in, and does nothing for nobody.
namespace game::GamePopups {

void RecordLeagueRun(const LevelGroup&);  // its result is asked for after the league's next reset
bool HasUnendedLeagueRun();

void PrefetchCompletedLeaguePodiums();
engine::Task<bool> ShowCompletedLeaguePopups();  // once for a player and a start; ends with the last one. False: none

}  // namespace game::GamePopups
