#pragma once

#include <string>
#include <vector>

namespace game {

// Where one can drive about freely without the level store: the arenas of the career, the levels that come with the game, and
// the player's own. The name and the id are what a session says of its level.
struct RoamPlace {
    std::string title, levelName, levelId;

    static std::vector<RoamPlace> All();
};

}  // namespace game
