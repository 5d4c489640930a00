#pragma once

#include <deque>
#include <utility>

#include "game/replay/edit/replay_edit.h"

namespace game::ReplayEditing {

// Undo and redo, by whole copies of the edit.
class EditHistory {
public:
    static constexpr std::size_t UndoLimit = 50;

    bool CanUndo() const { return !undo_.empty(); }
    bool CanRedo() const { return !redo_.empty(); }

    // All give false when there was nothing to do.
    bool Commit(ReplayEdit before, const ReplayEdit& now) {
        if (before == now) return false;
        undo_.push_back(std::move(before));
        if (undo_.size() > UndoLimit) undo_.pop_front();
        redo_.clear();
        return true;
    }
    bool Undo(ReplayEdit& edit) { return StepHistory(undo_, redo_, edit); }
    bool Redo(ReplayEdit& edit) { return StepHistory(redo_, undo_, edit); }

private:
    static bool StepHistory(std::deque<ReplayEdit>& from, std::deque<ReplayEdit>& to, ReplayEdit& edit) {
        if (from.empty()) return false;
        to.push_back(std::exchange(edit, std::move(from.back())));
        from.pop_back();
        return true;
    }

    std::deque<ReplayEdit> undo_, redo_;
};

}  // namespace game::ReplayEditing
