#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>

namespace game {

// How far a player has come on one level of a league.
struct StarProgressData {
    int levelIndex = 0;
    std::map<std::string, bool> objectives;  // named by the game mode; true: cleared
    int bestTime = 0;                        // ms

    int ClearedCount() const {
        return int(std::ranges::count_if(objectives, [](const auto& objective) { return objective.second; }));
    }
};

struct LevelGroupProgressResult {
    std::map<std::string, StarProgressData> metadata;  // of the levels the player has reached, by Leaderboards::ProgressKey
    int64_t rotationStartMs = 0;                       // since 1970; 0: not known
    int skips = 0;                                     // how many levels the player has skipped in this rotation

    int CurrentLevelIndex() const { return int(metadata.size()); }
};

}  // namespace game
