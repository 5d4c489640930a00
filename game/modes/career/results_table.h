#pragma once

#include <span>
#include <string>

namespace game {

class UIEndPositions;

struct ResultsRow {
    int truck;
    bool isPlayer;
    std::string points;
    int prize;
};

// `rows` has all trucks, the winner first. The table shows five of them, with the player in the middle, and the winner above them
// when the player came fourth or later.
void FillResultsTable(UIEndPositions&, std::span<const ResultsRow> rows);

}  // namespace game
