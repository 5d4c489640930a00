#pragma once

#include <array>
#include <string>
#include <vector>

#include "game/run/drag/heat_result.h"

// What the screens between two races say, whatever they are drawn with. All texts are translated.
namespace game {

struct HeatTexts {
    std::string time, reaction;
    std::array<std::string, 3> splits;
};
HeatTexts TextsOf(const HeatResult::Side&);

struct QualifyingRow {
    int place;
    std::string displayName, seconds, over;  // the last: behind the first; empty: that says nothing
    bool isPlayer, goesOn;
};
struct QualifyingTable {
    std::vector<QualifyingRow> rows = {};  // around the player's
    int position = 0;                      // his
    std::size_t ownRow = 0;
    bool qualified = false;
};
QualifyingTable QualifyingOf(const Fixture&, int playerTruck, int rows);  // of a fixture whose qualifying has just closed

}  // namespace game
