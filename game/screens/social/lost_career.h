#pragma once

#include "engine/core/cancel.h"

namespace game {

// Tells the player that his career could not be read, and lets him load a saved game or begin anew. Until he has chosen it
// asks whenever the main menu opens. False: there is nothing to tell.
bool AskAboutLostCareer(engine::Cancel);

}  // namespace game
