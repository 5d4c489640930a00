#pragma once

#include "game/shell/game_mode_base.h"

// Whether mechanical failures happen to the player's truck: players choose for each way to play. They are off at first. In
// a match its host has chosen for all, and in a league its maker.
namespace game::MechanicalFailures {

bool Enabled(MechanicalFailureScope);
void SetEnabled(MechanicalFailureScope, bool);
MechanicalFailureScope CurrentScope();  // of what is played now
bool ActiveForLocalPlayer();

}  // namespace game::MechanicalFailures
