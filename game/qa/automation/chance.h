#pragma once

#include "engine/core/random.h"

namespace game {

engine::Random& Chance();      // the dice for all that testers leave to chance. Each start throws them anew
void SetRandomSeed(int seed);  // so that the same happens again

}  // namespace game
