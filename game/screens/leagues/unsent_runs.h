#pragma once

#include "game/online/levels/leagues/level_group.h"
#include "game/online/levels/leagues/level_group_leaderboards.h"

namespace game {

// A run in a league, from its end until the server has judged it. It lies in the save store: if this object goes, or the
// program ends, before it is settled, SendUnsentRuns goes on. For whoever is signed in now; for nobody it keeps nothing.
class UnsentRun {
public:
    using Run = LevelGroupLeaderboards::Run;

    // The run has an id, as its replay in the library does.
    UnsentRun(const Run&, const LevelGroup& league, std::string replay = {});
    ~UnsentRun();
    UnsentRun(const UnsentRun&) = delete;

    const std::string& Id() const { return id_; }
    void Settle(int reward) const;  // pays, and keeps it no longer: both, or neither

private:
    std::string user_, id_;
};

// Those of this player that nobody else is sending. The player is told of those that the server refuses for good. Without
// an answer it tries again a few times, until the player has left.
engine::Task<> SendUnsentRuns(engine::Cancel left = {});

// Why the server will never take this call, in its own words. Nothing: it succeeded, or may do so another time.
std::optional<std::string> RefusalIn(const Response<>&);

}  // namespace game
