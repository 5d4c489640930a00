#pragma once

#include <functional>

#include "engine/core/maths.h"

namespace engine {
class SceneObject;
}

namespace game {
class RacingLine;

// An object on a line between its start and its finish that no truck can pass, because it was added later, or the line was
// copied from another place. nullptr: there is none. Only objects for which `counts` is true matter. Loose objects don't,
// nor do those that a truck can climb or may fly over. In doubt, the line counts as free.
engine::SceneObject* FindObstacle(RacingLine&, const std::function<bool(const engine::SceneObject&)>& counts);

// Whether walls stand so close round a place that no truck gets away from there. If in doubt, it does: where something near by
// moves or gives way, or where the ground leads up or down.
bool IsWalledIn(engine::Vec3 place, const std::function<bool(const engine::SceneObject&)>& counts);

}  // namespace game
