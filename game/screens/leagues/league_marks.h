#pragma once

#include "game/online/levels/leagues/level_group.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// The two buttons in a league's head: "fav-btn" keeps it among the player's favourites, and by "feature-btn" an
// administrator puts it before everybody.
class LeagueMarks {
public:
    LeagueMarks(doc::Ptr<doc::Element> root, std::shared_ptr<LevelGroup>);
    void Show();  // call it once the league's record is there

private:
    doc::Ptr<doc::Element> root_;
    std::shared_ptr<LevelGroup> league_;
    engine::Task<> busy_;
    std::vector<engine::Subscription> clicks_;
};

}  // namespace game
