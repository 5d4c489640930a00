#include "game/run/drag/heat_result.h"

#include <fmt/format.h>
#include <algorithm>

#include "game/data/records/level_asset.h"

using namespace engine;

namespace game {

using enum HeatResult::Outcome;

// Seconds.
static constexpr float kMargin = 5;        // the least that a missing opponent is behind the player
static constexpr float kLeast = 0.001f;    // the smallest difference that screens can show
static constexpr float kDeadHeat = 5e-4f;  // smaller differences look like none on the screen, so they count as none

static HeatResult::Side NotFinished(const HeatFacts::Lane& lane, const LevelAsset& level) {
    return {DNF, lane.splits, float(level.allowedTime), lane.reactionTime};
}

static HeatResult::Side JudgePlayer(const HeatFacts& facts, const LevelAsset& level) {
    if (facts.forfeit) return {Forfeit, {}, float(level.allowedTime), 0};
    if (!facts.player.finished) return NotFinished(facts.player, level);
    return {Timed, facts.player.splits, Total(facts.player.splits), facts.player.reactionTime};
}

// Makes up the times of an opponent who is still racing. Splits that equal the arena's best are replaced by some near the
// player's, and the opponent finishes behind by at least the time that the player has waited.
static Splits FallBehind(Splits splits, const HeatFacts& facts, const LevelAsset& level) {
    for (std::size_t i = 0; i < splits.size(); i++)
        if (fmt::to_string(splits[i]).contains(fmt::to_string(level.minSplit[i])))
            splits[i] = facts.player.splits[i] + (facts.estimatedTime / 3 - level.minSplit[i]) / 3;
    splits[2] += std::max(Total(facts.player.splits) + kMargin - Total(splits), 0.f);
    return splits;
}

static HeatResult::Side JudgeCompetitor(const HeatFacts& facts, const LevelAsset& level) {
    const bool stillDriving = !facts.competitor.finished && !facts.forfeit;
    if (stillDriving && !facts.player.finished) return NotFinished(facts.competitor, level);  // the time was up for both

    Splits splits = facts.competitor.splits;
    for (std::size_t i = 0; i < splits.size(); i++)
        if (splits[i] == 0) splits[i] = facts.invented[i];
    if (stillDriving) splits = FallBehind(splits, facts, level);
    if (stillDriving && Total(splits) > float(level.allowedTime)) return NotFinished(facts.competitor, level);
    return {Timed, splits, Total(splits), facts.competitor.reactionTime};
}

HeatResult::HeatResult(const HeatFacts& facts, const LevelAsset& level)
    : player(JudgePlayer(facts, level)), competitor(JudgeCompetitor(facts, level)), allowedTime_(level.allowedTime) {
    if (player.outcome != Timed || competitor.outcome != Timed) {
        // if so, the truck that came farther wins
        const bool nobodyFinished = player.outcome == DNF && competitor.outcome == DNF;
        won_ = player.outcome == Timed || (nobodyFinished && facts.player.progress > facts.competitor.progress);
        return;
    }
    won_ = IsFirst(player.total, competitor.total);
    if (!won_ || competitor.total >= player.total + kDeadHeat) return;
    competitor.splits = Behind(competitor.splits, player.splits);
    competitor.total = Total(competitor.splits);
}

bool HeatResult::IsFirst(float player, float competitor) { return player < competitor + kDeadHeat; }

Splits HeatResult::Ranked(const Side& side) const {
    if (side.outcome == Timed) return side.splits;
    Splits thirds;
    thirds.fill(float(allowedTime_ / 3));
    return thirds;
}

Splits HeatResult::Behind(Splits splits, const Splits& winner) {
    splits[2] += std::max(Total(winner) + kLeast - Total(splits), 0.f);
    return splits;
}

}  // namespace game
