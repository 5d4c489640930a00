#pragma once

#include "game/online/levels/leagues/level_group.h"
#include "game/online/levels/leagues/level_group_leaderboards.h"

namespace game {

// A run in a league, from its end until the server has it. It outlives the game: if this object goes, or the program ends,
// before it is done, SendUnsentRuns goes on. For whoever is signed in now; for nobody it keeps nothing.
class UnsentRun {
public:
    using Run = LevelGroupLeaderboards::Run;

    UnsentRun(const Run&, const LevelGroup& league);  // the run has an id
    ~UnsentRun();
    UnsentRun(const UnsentRun&) = delete;

    void Done();

private:
    std::string user_, id_;
};

// Those of this player that nobody else is sending. A run of a season that is over would count in the next, so it is dropped.
engine::Task<> SendUnsentRuns();

}  // namespace game
