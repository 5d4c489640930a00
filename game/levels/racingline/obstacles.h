#pragma once

#include <functional>

namespace engine {
class SceneObject;
}

namespace game {
class RacingLine;

// What stands on a line between its start and its finish, so that no truck gets by: its maker has put it there since, or has
// copied the line from another place. nullptr: nothing. Only what `counts` does. Loose things don't, nor what a truck climbs or
// may fly over. If in doubt, the line is free.
engine::SceneObject* FindObstacle(RacingLine&, const std::function<bool(const engine::SceneObject&)>& counts);

}  // namespace game
