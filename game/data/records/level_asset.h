#pragma once

#include <array>
#include <string>

namespace game {

// One level of the career. Earnings and awards in cash, times in seconds.
struct LevelAsset {
    int oid = 0;
    std::string prefab, levelName, leaderboard;  // "level_07", "Level 7", "LEVEL07"
    int championship = 0;
    bool unlocked = false;
    int requiredPower = 0;  // for races side by side; 0: any
    float difficulty = 0;   // of the opponents
    int allowedTime = 0, overtime = 0;

    std::array<float, 3> minSplit{};  // the least split times, from which the opponents' times are made
    int minFreestyleScore = 0, maxFreestyleScore = 0;
    int minDragScore = 0, maxDragScore = 0;

    std::array<int, 12> positionEarnings{10000, 7500, 5000, 2500, 2000, 1500, 1000, 500, 250, 0, 0, 0};
    int fastestDragAward = 500, longestLeadAward = 500, crowdFavouriteAward = 500;
    int sponsorshipEarningsMax = 10000;
    float sponsorshipMultiplier = 0.1f;
    int maxDamageLoss = 5000;
    float damageOffset = 1;

    float multiplierFlame = 0.1f;  // overtime fuel that a change of tricks adds
    float decreaseFlame = 100;     // the share of it that drains in twelve seconds

    float MinDragTime() const { return minSplit[0] + minSplit[1] + minSplit[2]; }

    static inline const LevelAsset* current = nullptr;  // the level that is being played
    static int CurrentOID() { return current ? current->oid : 0; }

    static constexpr const char *leaderboardDragPrefix = "DRAG", *leaderboardFreestylePrefix = "FREESTYLE";
};

}  // namespace game
