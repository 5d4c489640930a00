#pragma once

#include "game/online/levels/leagues/level_group.h"
#include "game/online/levels/leagues/level_group_leaderboards.h"

namespace game {

// A run in a league, from its end until the server has judged it. It lies in the save store: if this object goes, or the
// program ends, before it is settled, SendUnsentRuns goes on. Without an account nothing is stored.
class UnsentRun {
public:
    using Run = LevelGroupLeaderboards::Run;

    // The run has an id, as its replay in the library does.
    UnsentRun(const Run&, const LevelGroup& league, std::string replay = {});
    ~UnsentRun();
    UnsentRun(const UnsentRun&) = delete;

    const std::string& Id() const { return id_; }
    void Settle(int reward) const;  // pays the reward and deletes the stored run in one step, so it can't be paid twice

private:
    std::string user_, id_;
};

// Sends this player's runs that wait for the server, and their other scores. Tells the player if a league refuses one for good. If the server doesn't
// answer, this tries a few more times, until `left`.
engine::Task<> SendUnsentRuns(engine::Cancel left = {});

}  // namespace game
