#pragma once

#include <array>
#include <string>
#include <vector>

#include "game/run/drag/heat_result.h"

// Texts for the screens between two races, translated. The career draws them with sprites, players' levels on a canvas.
namespace game {

struct HeatTexts {
    std::string time, reaction;
    std::array<std::string, 3> splits;
};
HeatTexts TextsOf(const HeatResult::Side&);

// How a label stands out. The screens fill in the colours: `write(label, text, tone)`.
enum class Tone { Plain, Better, Worse, Own, Out };

template <class Screen> void FillHeat(Screen& screen, const HeatResult& result, const auto& write) {
    const auto fill = [&](const HeatResult::Side& side, bool won, auto& name, auto& time, auto& reaction, auto&... splits) {
        const HeatTexts texts = TextsOf(side);
        write(name, side.displayName, Tone::Plain);
        write(time, texts.time, won ? Tone::Better : Tone::Worse);
        write(reaction, texts.reaction, Tone::Plain);
        auto split = texts.splits.begin();
        (write(splits, *split++, Tone::Plain), ...);
    };
    fill(result.player, result.Won(), screen.player, screen.playerTime, screen.playerReaction, screen.playerSplit1,
         screen.playerSplit2, screen.playerSplit3);
    fill(result.competitor, !result.Won(), screen.competitor, screen.competitorTime, screen.competitorReaction,
         screen.competitorSplit1, screen.competitorSplit2, screen.competitorSplit3);
}

struct QualifyingRow {
    int place;
    std::string displayName, seconds, over;  // `over`: how far behind the first; empty where that would say nothing
    bool isPlayer, goesOn;
};
struct QualifyingTable {
    std::vector<QualifyingRow> rows = {};  // the rows around the player's own
    int position = 0;                      // the player's place
    std::size_t ownRow = 0;
    bool qualified = false;
};
template <class Row> void FillRow(Row& row, const QualifyingRow& data, const auto& write) {
    const Tone tone = data.isPlayer ? Tone::Own : data.goesOn ? Tone::Plain : Tone::Out;
    write(row.position, std::to_string(data.place), tone);
    write(row.displayName, data.displayName, tone);
    write(row.seconds, data.seconds, tone);
}
// Call it for a fixture whose qualifying has just closed
QualifyingTable QualifyingOf(const Fixture&, int playerTruck, int rows);

}  // namespace game
