#pragma once

#include <span>
#include <vector>

#include "game/data/records/results.h"

namespace game {

struct LevelAsset;
struct TruckAsset;

// The result of a freestyle event. Opponents don't drive: their scores are drawn by lot, below the most the level gives.
struct FreestyleRanking {
    std::vector<FreestyleResult> results;  // the best first; on equal points the player is ahead
    FreestyleResult player;
};

// `field` contains the player's truck, too. The same `score` always gives the same scores of the opponents.
FreestyleRanking RankFreestyle(const LevelAsset&, std::span<TruckAsset* const> field, const TruckAsset& player, int score,
                               const FreestyleResults& event);

}  // namespace game
