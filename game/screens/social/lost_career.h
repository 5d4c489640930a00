#pragma once

#include "engine/core/cancel.h"

namespace game {

// Tells players that their career could not be read, and lets them load a saved game or begin anew. Until they have chosen,
// it asks whenever the main menu opens. False: there is nothing to tell.
bool AskAboutLostCareer(engine::Cancel);

}  // namespace game
