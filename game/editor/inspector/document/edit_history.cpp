#include "game/editor/inspector/document/edit_history.h"

#include <set>
#include <vector>

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/inspector_api.h"
#include "game/editor/inspector/inspector_helper.h"

using namespace engine;

namespace game {
namespace {

constexpr double kBurstSeconds = 1;

struct EditHistoryEntry {
    Ref<IInspectable> obj;
    const Member* member;  // the row's member, or the button's method
    BoundMember::State changes;
    double time;  // unscaled time at which it was last written
};
using History = std::vector<EditHistoryEntry>;  // the newest last

History undoStack, redoStack;

void Apply(IInspectable& obj) {
    obj.Apply(IInspectable::ApplyChangeReason::Inspector);
    BoundMember::onWritten.Raise(obj);
}

// Reads the present values of the members, and drops those that haven't changed.
void Complete(BoundMember::State& edits) {
    std::erase_if(edits, [](const MemberEdit& edit) { return !edit.target; });
    for (MemberEdit& edit : edits) edit.newValue = edit.member->Get(edit.target);
    std::erase_if(edits, [](const MemberEdit& edit) { return edit.oldValue == edit.newValue; });
}

bool RestoreEdit(History& from, History& to, bool useBefore) {
    while (!from.empty() && !from.back().obj) from.pop_back();
    const bool found = !from.empty();
    if (found) {
        const EditHistoryEntry entry = to.emplace_back(from.back());
        from.pop_back();
        std::set<Ref<IInspectable>> changed;
        for (const MemberEdit& edit : entry.changes)
            if (edit.target) {
                edit.member->Set(edit.target, useBefore ? edit.oldValue : edit.newValue);
                changed.insert(edit.target);
            }
        for (const Ref<IInspectable>& each : changed) Apply(*each);
    }
    InspectorControlFactory::EditHistoryChanged.Raise();
    return found;
}

}  // namespace

void BoundMember::Write(const Value& value) const {
    if (!obj) return;
    const BoundMember self = *this;  // a copy, since the callback may remove the rows
    member->Set(obj, value);
    // called first, since it may change more of the object, such as switching it on
    if (self.onValueChange) self.onValueChange();
    if (self.obj) Apply(*self.obj);
}

void BoundMember::Commit(const Value& value) const {
    const BoundMember self = *this;
    State before = Snapshot();
    self.Write(value);
    self.PushEditHistory(std::move(before));
}

BoundMember::State BoundMember::Snapshot() const {
    if (!obj) return {};
    State state{{obj, member, Get(), {}}};
    for (const Member* other : InspectorHelper::SavedMembers(RecordOf(*obj)))
        if (other != member) state.push_back({obj, other, other->Get(obj), {}});
    return state;
}

BoundMember::State BoundMember::SnapshotAll() const {
    State state;
    if (!obj) return state;
    for (IInspectable* part : obj->GetObject().GetAll<IInspectable>(Where::Below, Inactive::Include))
        for (const Member* each : InspectorHelper::SavedMembers(RecordOf(*part)))
            state.push_back({part, each, each->Get(part), {}});
    return state;
}

void BoundMember::Restore(const State& state) const {
    if (!obj) return;
    bool written = false;
    for (const MemberEdit& before : state) written |= before.member->Change(obj, before.oldValue);
    if (written) Apply(*obj);
}

void BoundMember::PushEditHistory(State changes) const {
    if (!obj) return;
    Complete(changes);
    if (changes.empty()) return;
    redoStack.clear();
    const double now = Time::Unscaled();
    const EditHistoryEntry* const last = undoStack.empty() ? nullptr : &undoStack.back();
    if (last && last->obj == obj && last->member == member && now - last->time < kBurstSeconds) {
        for (const MemberEdit& earlier : last->changes) {
            std::erase_if(changes, [&](const MemberEdit& edit) {
                return edit.target == earlier.target && edit.member == earlier.member;
            });
            changes.push_back(earlier);
        }
        Complete(changes);
        undoStack.pop_back();
    }
    if (!changes.empty()) undoStack.push_back({obj, member, std::move(changes), now});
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

}  // namespace game
