#pragma once

#include <functional>

#include "engine/core/maths.h"

namespace engine {
class SceneObject;
}

namespace game {
class RacingLine;

// What stands on a line between its start and its finish, so that no truck gets by: its maker has put it there since, or has
// copied the line from another place. nullptr: nothing. Only what `counts` does. Loose things don't, nor what a truck climbs or
// may fly over. If in doubt, the line is free.
engine::SceneObject* FindObstacle(RacingLine&, const std::function<bool(const engine::SceneObject&)>& counts);

// Whether walls stand so close round a place that no truck gets away from there. If in doubt, it does: where something near by
// moves or gives way, or where the ground leads up or down.
bool IsWalledIn(engine::Vec3 place, const std::function<bool(const engine::SceneObject&)>& counts);

}  // namespace game
