#pragma once

#include "engine/physics/bullet.h"

namespace engine {

// One round over all contacts: bodies push each other away, then rub against each other as hard as they were pushed. To the
// last bit what Bullet does with our settings, but four numbers at a time, and without asking for the settings at each row.
// Bullet's own round ignores upper limits, too, which the game sets.
void SolveContacts(btAlignedObjectArray<btSolverBody>& bodies, const btConstraintArray& pushes,
                   btConstraintArray& frictions);

}  // namespace engine
