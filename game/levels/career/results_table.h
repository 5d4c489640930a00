#pragma once

namespace game {

class UIEndPositions;
struct FreestyleRanking;
struct LevelAsset;

// Five rows around the player's, and above them the winner from the fourth place on.
void FillResultsTable(UIEndPositions&, const FreestyleRanking&, const LevelAsset&);

}  // namespace game
