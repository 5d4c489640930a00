#include "game/scripting/describe/history.h"

#include <algorithm>
#include <ranges>

namespace game {

std::vector<AiTurn> AiTurnHistory::Of(std::string_view entryId) const {
    std::vector<AiTurn> turns;
    for (const AiTurn& turn : turns_)
        if (turn.entryId == entryId) turns.push_back(turn);
    return turns;
}

const AiTurn* AiTurnHistory::Find(int id) const {
    const auto turn = std::ranges::find(turns_, id, &AiTurn::id);
    return turn == turns_.end() ? nullptr : &*turn;
}

const AiTurn* AiTurnHistory::LastDone(std::string_view entryId) const {
    for (const AiTurn& turn : turns_ | std::views::reverse)
        if (turn.entryId == entryId && !turn.undone) return &turn;
    return nullptr;
}

int AiTurnHistory::Push(AiTurn turn) {
    std::erase_if(turns_, [&](const AiTurn& each) { return each.undone && each.entryId == turn.entryId; });
    turn.id = ++lastId_;
    turns_.push_back(std::move(turn));
    revision_++;
    return lastId_;
}

bool AiTurnHistory::CanUndo(int id) const {
    const AiTurn* const turn = Find(id);
    return turn && !turn->past && LastDone(turn->entryId) == turn;
}

bool AiTurnHistory::CanRedo(int id) const {
    const AiTurn* const turn = Find(id);
    if (!turn || !turn->undone) return false;
    const auto first =
        std::ranges::find_if(turns_, [&](const AiTurn& each) { return each.undone && each.entryId == turn->entryId; });
    return &*first == turn;
}

void AiTurnHistory::MarkUndone(int id, bool undone, std::optional<AiSnapshot> until) {
    const auto turn = std::ranges::find(turns_, id, &AiTurn::id);
    if (turn == turns_.end()) return;
    turn->undone = undone;
    if (std::optional<AiSnapshot>& kept = undone ? turn->after : turn->before; kept && until) kept = std::move(until);
    revision_++;
}

void AiTurnHistory::Rename(std::string_view oldEntryId, const std::string& newEntryId) {
    if (oldEntryId == newEntryId) return;
    const std::string old(oldEntryId);  // a copy, since it may lie in one of the turns
    for (AiTurn& turn : turns_)
        if (turn.entryId == old) turn.entryId = newEntryId;
    revision_++;
}

}  // namespace game
