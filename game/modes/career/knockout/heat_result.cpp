#include "game/modes/career/knockout/heat_result.h"

#include <fmt/format.h>

#include "engine/render/material.h"
#include "game/data/records/level_asset.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/ui/labels.h"

using namespace engine;

namespace game {

using enum HeatResult::Outcome;

static constexpr float kMargin = 5;       // seconds that the player has waited for an opponent who did not come
static constexpr float kTieBreak = 0.1f;  // seconds, for the opponent

static HeatResult::Side JudgePlayer(const HeatFacts& facts, const LevelAsset& level) {
    if (facts.forfeit || !facts.player.finished) return {facts.forfeit ? Forfeit : DNF, {}, float(level.allowedTime), 0};
    return {Timed, facts.player.splits, Total(facts.player.splits), facts.player.reactionTime};
}

// An opponent who is still on his way: splits that look like the arena's least give way to ones near the player's, and he is
// at least as far behind as he was waited for.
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

// ---- The screen

using Label = UIEndDragRace::Label;

static void Fill(const HeatResult::Side& side, const Label& time, const Label& reaction, std::array<Label, 3> splits) {
    if (side.outcome == Timed) time->Set(TimeHelperS::SSmmmDot(side.total));
    else Translate(*time, side.outcome == DNF ? "DNF" : "FORFEIT");

    if (side.outcome != Timed) reaction->Set("00.000");
    else if (side.reactionTime < 0) Translate(*reaction, "TOO EARLY");
    else reaction->Set(TimeHelperS::SmmmDot(side.reactionTime));

    for (std::size_t i = 0; i < splits.size(); i++) splits[i]->Set(TimeHelperS::SSmmmDot(side.splits[i]));
}

void HeatResult::Show(UIEndDragRace& screen, const TruckAsset& playerTruck, const TruckAsset& competitorTruck) const {
    screen.SetVisibility(true);
    screen.player->Set(playerTruck.displayName);
    screen.competitor->Set(competitorTruck.displayName);
    Fill(player, screen.playerTime, screen.playerReaction, {screen.playerSplit1, screen.playerSplit2, screen.playerSplit3});
    Fill(competitor, screen.competitorTime, screen.competitorReaction,
         {screen.competitorSplit1, screen.competitorSplit2, screen.competitorSplit3});
    Translate(*screen.winlose, Won() ? "YOU WON!" : "YOU LOST!");
    SetMaterial(*screen.playerTime, (Won() ? screen.largeGreen : screen.largeRed).Get());
    SetMaterial(*screen.competitorTime, (Won() ? screen.largeRed : screen.largeGreen).Get());
}

}  // namespace game
