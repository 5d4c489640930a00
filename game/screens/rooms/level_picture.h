#pragma once

#include <string>

#include "engine/core/task.h"
#include "game/screens/levels/level_views.h"

namespace game {

// What a match is driven on, as a picture in a small box.
class LevelPicture {
public:
    void Show(doc::Element& box, const std::string& levelId, const std::string& levelName);  // as the session has them

private:
    std::string level_;
    ShownPicture picture_;
    engine::Task<> loading_;
};

}  // namespace game
