#include "game/modes/career/freestyle_ranking.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "engine/core/random.h"
#include "game/data/records/level_asset.h"
#include "game/data/records/truck_asset.h"

using engine::Random;

namespace game {
namespace {

constexpr int kField = 12;

struct Score {
    int points;
    const TruckAsset* truck;
};

// No two opponents get the same score.
int DrawScore(const LevelAsset& level, float difficulty, std::set<int>& taken) {
    const auto most = float(level.maxFreestyleScore);
    int points = int(std::nearbyint(Random::Shared().Range(most + most * -0.4f * difficulty, most)));
    while (!taken.insert(points).second) points--;
    return points;
}

}  // namespace

FreestyleRanking RankFreestyle(const LevelAsset& level, std::span<TruckAsset* const> field, const TruckAsset& player,
                               int score, const FreestyleResults& event) {
    Random::Shared().Seed(score);
    std::vector<Score> scores;
    std::set<int> taken;
    for (const TruckAsset* truck : field.first(std::min<std::size_t>(field.size(), kField)))
        if (truck->oid != player.oid) scores.push_back({DrawScore(level, truck->difficulty, taken), truck});
    scores.push_back({score, &player});
    // On equal points, the player is ahead.
    std::ranges::sort(scores, {}, [&](const Score& each) { return std::pair(-each.points, each.truck != &player); });

    FreestyleRanking ranking;
    for (const Score& each : scores) {
        FreestyleResult& result = ranking.results.emplace_back(each.truck->oid, event);
        result.points = each.points;
        result.position = int(ranking.results.size());
        result.isPlayer = each.truck == &player;
        result.level = level.oid;
        if (!result.isPlayer) continue;
        result.oid = level.oid;
        ranking.player = result;
    }
    return ranking;
}

}  // namespace game
