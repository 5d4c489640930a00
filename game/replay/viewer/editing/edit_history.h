#pragma once

#include <deque>

#include "game/replay/edit/replay_edit.h"

namespace game::ReplayEditing {

// Undo and redo, by whole copies of the edit.
class EditHistory {
public:
    static constexpr std::size_t UndoLimit = 50;

    bool CanUndo() const { return !_undo.empty(); }
    bool CanRedo() const { return !_redo.empty(); }

    // All give false when there was nothing to do.
    bool Commit(ReplayEdit before, const ReplayEdit& now) {
        if (before == now) return false;
        _undo.push_back(std::move(before));
        if (_undo.size() > UndoLimit) _undo.pop_front();
        _redo.clear();
        return true;
    }
    bool Undo(ReplayEdit& edit) { return StepHistory(_undo, _redo, edit); }
    bool Redo(ReplayEdit& edit) { return StepHistory(_redo, _undo, edit); }

private:
    static bool StepHistory(std::deque<ReplayEdit>& from, std::deque<ReplayEdit>& to, ReplayEdit& edit) {
        if (from.empty()) return false;
        to.push_back(std::exchange(edit, std::move(from.back())));
        from.pop_back();
        return true;
    }

    std::deque<ReplayEdit> _undo, _redo;
};

}  // namespace game::ReplayEditing
