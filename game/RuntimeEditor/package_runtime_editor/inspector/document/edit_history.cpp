#include "game/RuntimeEditor/package_runtime_editor/inspector/document/edit_history.h"

#include <vector>

#include "engine/core/time.h"
#include "game/RuntimeEditor/package_runtime_editor/inspector/control_factory.h"
#include "game/RuntimeEditor/package_runtime_editor/inspector/inspector_api.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {
namespace {

constexpr double kBurstSeconds = 1;

struct EditHistoryEntry : MemberEdit {
    double time;  // unscaled, when it was last written
};
using History = std::vector<EditHistoryEntry>;  // the newest last

History undoStack, redoStack;

void WriteAndApply(IInspectable& obj, const Member& member, const Value& value) {
    member.Set(obj, value);
    obj.Apply(IInspectable::ApplyChangeReason::Inspector);
}

bool RestoreEdit(History& from, History& to, bool useBefore) {
    while (!from.empty() && !from.back().target) from.pop_back();
    const bool found = !from.empty();
    if (found) {
        const EditHistoryEntry entry = to.emplace_back(from.back());
        from.pop_back();
        WriteAndApply(*entry.target, *entry.member, useBefore ? entry.oldValue : entry.newValue);
    }
    InspectorControlFactory::EditHistoryChanged.Raise();
    return found;
}

}  // namespace

void BoundMember::Write(const Value& value) const {
    if (!obj) return;
    WriteAndApply(*obj, *member, value);
    if (onValueChange) onValueChange();
}

void BoundMember::Commit(const Value& value) const {
    const BoundMember self = *this;  // the callback may clear the rows away
    const Value before = Get();
    self.Write(value);
    self.PushEditHistory(before, value);
}

void BoundMember::PushEditHistory(const Value& before, const Value& after) const {
    if (before == after) return;
    redoStack.clear();
    EditHistoryEntry* const last = undoStack.empty() ? nullptr : &undoStack.back();
    const double now = Time::Unscaled();
    if (!last || last->target != obj || last->member != member || now - last->time >= kBurstSeconds)
        undoStack.push_back({{obj, member, before, after}, now});
    else if (last->oldValue == after) undoStack.pop_back();
    else last->newValue = after, last->time = now;
    InspectorControlFactory::EditHistoryChanged.Raise();
}

bool InspectorControlFactory::CanUndo() { return !undoStack.empty(); }
bool InspectorControlFactory::CanRedo() { return !redoStack.empty(); }
bool InspectorControlFactory::UndoEdit() { return RestoreEdit(undoStack, redoStack, true); }
bool InspectorControlFactory::RedoEdit() { return RestoreEdit(redoStack, undoStack, false); }

void InspectorControlFactory::ClearEditHistory() {
    undoStack.clear();
    redoStack.clear();
    EditHistoryChanged.Raise();
}

}  // namespace VYRGames::RuntimeEditor::Inspector
