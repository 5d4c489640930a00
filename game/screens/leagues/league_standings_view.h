#pragma once

#include "engine/ui/doc/basics.h"
#include "game/online/levels/leagues/level_group.h"
#include "game/online/levels/leagues/level_group_leaderboards.h"

namespace game {
namespace doc = engine::ui::doc;

// Fills the bar with the player's place, the podium, and the list of all others.
void ShowStandings(doc::Element& root, const LevelGroupLeaderboards::Standings&, const LevelGroup&);

}  // namespace game
