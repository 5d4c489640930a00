#pragma once

#include "engine/physics/bullet.h"

namespace engine {

// One round of one direction in which two bodies push each other: Bullet's own way, and to the last bit the same, with four
// numbers at a time. Where battered trucks lie on dozens of contacts, this was a twentieth of a step, and is half of that.
btScalar SolveContactRow(btSolverBody&, btSolverBody&, const btSolverConstraint&);

}  // namespace engine
