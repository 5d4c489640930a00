#pragma once

#include "game/shell/game_mode_base.h"

// Whether mechanical failures happen to the player's truck. Players choose this for each kind of game. They are off at
// first. In a match its host has chosen for all, and in a league its maker.
namespace game::MechanicalFailures {

bool Enabled(MechanicalFailureScope);
void SetEnabled(MechanicalFailureScope, bool);
MechanicalFailureScope CurrentScope();  // the scope of the mode that is being played
bool ActiveForLocalPlayer();

}  // namespace game::MechanicalFailures
