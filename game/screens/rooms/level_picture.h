#pragma once

#include <string>

#include "engine/core/task.h"
#include "game/screens/levels/level_views.h"

namespace game {

// Shows a small picture of the level or arena of a match.
class LevelPicture {
public:
    // Id and name as the session's properties have them
    void Show(doc::Element& box, const std::string& levelId, const std::string& levelName);
    // The first mode that the level's maker has written; empty: there is none, or it isn't known yet.
    const std::string& OwnMode() const { return ownMode_; }
    const std::string& PublishedName() const { return publishedName_; }  // empty: the level has none, or it isn't known yet

private:
    static engine::Task<> Load(LevelPicture* self, doc::Image*);

    std::string level_, ownMode_, publishedName_;
    ShownPicture picture_;
    engine::Task<> loading_;
};

}  // namespace game
