#include "game/screens/levels/leaderboards/board_rows.h"

#include <algorithm>

#include "game/online/backend/account.h"
#include "game/replay/ghost/ghost_options.h"

namespace game {

// An entry without an id stands for the player's run that is not posted yet.
BoardRow RowOf(const Leaderboards& entry) {
    const bool isUser = entry.Id().empty() || (entry.User() && ParseAccountAPI::MatchUserID(entry.User()->Id()));
    return {entry.Rank(),          entry.LevelScore(), entry.DisplayName(),      isUser,
            entry.HorsePower(),    entry.TruckOID(),   entry.LiveryPrefabName(), entry.ReplayUrl(),
            entry.LiveryIconUrl(), entry.LiveryId()};
}

BoardRows RowsOf(const Leaderboards::List& entries) {
    BoardRows rows;
    for (const Leaderboards::Held& entry : entries)
        if (entry) rows.push_back(RowOf(*entry));
    return rows;
}

BoardRows WithOwnRow(BoardRows rows, BoardRow own, bool lowerIsBetter) {
    int rank = rows.empty() ? 1 : rows.front().rank;
    std::erase_if(rows, [](const BoardRow& row) { return row.isUser; });
    const auto beaten = std::ranges::find_if(  // equal scores keep their order, so the earlier one leads
        rows, [&](const BoardRow& row) { return lowerIsBetter ? own.score < row.score : own.score > row.score; });
    rows.insert(beaten, std::move(own));
    for (BoardRow& row : rows) row.rank = rank++;
    return rows;
}

std::string BoardOfMode(std::string_view tag) {
    return tag == "FREEROAM" ? "" : GhostModeOptions::BoardMode(std::string(tag));
}

}  // namespace game
