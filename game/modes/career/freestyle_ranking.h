#pragma once

#include <span>
#include <vector>

#include "game/data/records/results.h"

namespace game {

struct LevelAsset;
struct TruckAsset;

// What a freestyle event comes to. Opponents don't drive: their scores are drawn by lot, below the most the level gives.
struct FreestyleRanking {
    std::vector<FreestyleResult> results;  // the best first; on equal points the player is ahead
    FreestyleResult player;
};

// The field holds the player's truck too. Equal scores of the player meet equal opponents.
FreestyleRanking RankFreestyle(const LevelAsset&, std::span<TruckAsset* const> field, const TruckAsset& player, int score,
                               const FreestyleResults& event);

struct Winnings {
    int money = 0, sponsor = 0;  // cash
};
Winnings FreestyleWinnings(const LevelAsset&, const FreestyleResult& player, int stuckTricks);

}  // namespace game
