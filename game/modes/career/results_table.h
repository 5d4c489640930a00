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

// Of all rows, the winner first: five around the player's, and above them the winner from the fourth place on.
void FillResultsTable(UIEndPositions&, std::span<const ResultsRow>);

}  // namespace game
