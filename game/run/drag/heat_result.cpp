#include "game/run/drag/heat_result.h"

#include <fmt/format.h>

#include "game/data/records/level_asset.h"

using namespace engine;

namespace game {

using enum HeatResult::Outcome;

static constexpr float kMargin = 5;       // seconds that the player has waited for an opponent who did not come
static constexpr float kTieBreak = 0.1f;  // seconds, for the opponent

static HeatResult::Side JudgePlayer(const HeatFacts& facts, const LevelAsset& level) {
    if (facts.forfeit || !facts.player.finished) return {facts.forfeit ? Forfeit : DNF, {}, float(level.allowedTime), 0};
    return {Timed, facts.player.splits, Total(facts.player.splits), facts.player.reactionTime};
}

// An opponent who is still racing: splits that look like the arena's least give way to ones near the player's, and the
// opponent is behind by at least the time they were waited for.
static Splits FallBehind(Splits splits, const HeatFacts& facts, const LevelAsset& level) {
    for (std::size_t i = 0; i < splits.size(); i++)
        if (fmt::to_string(splits[i]).contains(fmt::to_string(level.minSplit[i])))
            splits[i] = facts.player.splits[i] + (facts.estimatedTime / 3 - level.minSplit[i]) / 3;
    splits[2] += std::max(Total(facts.player.splits) + kMargin - Total(splits), 0.f);
    return splits;
}

HeatResult::HeatResult(const HeatFacts& facts, const LevelAsset& level)
    : player(JudgePlayer(facts, level)), competitorLine(facts.competitor.splits) {
    for (std::size_t i = 0; i < competitorLine.size(); i++)
        if (competitorLine[i] == 0) competitorLine[i] = facts.invented[i];

    const bool stillDriving = !facts.competitor.finished && !facts.forfeit;
    Splits shown = stillDriving && facts.player.finished ? FallBehind(competitorLine, facts, level) : competitorLine;
    if (Total(shown) == player.total) shown[2] -= kTieBreak, competitorLine[2] -= kTieBreak;
    competitor = {Timed, shown, Total(shown), facts.competitor.reactionTime};
    if (!stillDriving || competitor.total <= float(level.allowedTime)) return;

    competitor = {DNF, {}, float(level.allowedTime), 0};
    for (std::size_t i = 0; i < competitorLine.size(); i++)
        if (competitorLine[i] > level.minSplit[i]) competitor.splits[i] = competitorLine[i];
}

}  // namespace game
