#pragma once

#include <optional>

#include "game/shell/game_mode_base.h"

// Whether mechanical failures happen to the player's truck: he chooses for each way to play. They are off at first.
namespace game::MechanicalFailures {

inline std::optional<bool> rule;  // of the league that is played: it decides in place of the player

bool Enabled(MechanicalFailureScope);
void SetEnabled(MechanicalFailureScope, bool);
MechanicalFailureScope CurrentScope();  // of what is played now
bool ActiveForLocalPlayer();            // in that scope

}  // namespace game::MechanicalFailures
