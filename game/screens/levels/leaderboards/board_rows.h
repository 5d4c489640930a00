#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/online/levels/boards/leaderboards.h"

namespace game {

// An entry of a leaderboard, as it is shown.
struct BoardRow {
    int rank = 0, score = 0;
    std::string name = {};
    bool isUser = false;
    int horsepower = 0, truckOID = 0;
    std::string liveryPrefabName = {}, replayUrl = {}, liveryIconUrl = {}, liveryId = {};
};
using BoardRows = std::vector<BoardRow>;

BoardRow RowOf(const Leaderboards&);
BoardRows RowsOf(const Leaderboards::List&);

// A stretch of a board as it will be once `own` is posted: its row moves up or comes in, and the ranks below follow.
BoardRows WithOwnRow(BoardRows, BoardRow own, bool lowerIsBetter);

std::string BoardOfMode(std::string_view gamemodeTag);  // "Drag" for "DRAGRACE". Empty: that mode has no board

}  // namespace game
