#pragma once

#include <optional>

#include "game/screens/leagues/league_run.h"

// A league that is being edited, with its logo, in case the game ends before it is saved. It stays on this machine until its maker
// goes on with it or discards it. Each league has one for each player; so has the new one.
namespace game::LeagueDraft {

void Keep(const LeagueRun&, const std::string& maker);
std::shared_ptr<LeagueRun> Of(const std::string& leagueId);  // empty id: the new one. null: there is none
// A new league that the player has begun while they were signed out waits for them, too. Call it before `Of`
void TakeNewOneOfMachine();
void Forget(const std::string& leagueId, const std::string& maker);

}  // namespace game::LeagueDraft
