#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>

namespace KRB::OnlineLevelStore {

// How far a player has come on one level of a league.
struct StarProgressData {
    int LevelIndex = 0;
    std::map<std::string, bool> Objectives;  // named by the game mode; true: cleared
    int BestTime = 0;                        // ms

    int ClearedCount() const {
        return int(std::ranges::count_if(Objectives, [](const auto& objective) { return objective.second; }));
    }
};

struct LevelGroupProgressResult {
    std::map<std::string, StarProgressData> Metadata;  // of the levels he has reached, by Leaderboards::ProgressKey
    int64_t RotationStartMs = 0;                       // since 1970; 0: not known

    int CurrentLevelIndex() const { return int(Metadata.size()); }
};

}  // namespace KRB::OnlineLevelStore
