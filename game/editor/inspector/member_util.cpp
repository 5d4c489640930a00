#include "game/editor/inspector/member_util.h"

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/turns.h"
#include "engine/types/member.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/editor/undo/modification_commands.h"

using namespace engine;

namespace game::InspectorMemberUtil {
namespace {

std::vector<MemberEdit> activeModifications;
std::vector<Ref<IInspectable>> applyChangesQueue;
std::vector<MemberEdit> spareState;  // reused memory: a drag makes such a block in every frame

void Start() {
    static Subscription eachFrame, beforeUndo;
    activeModifications.clear();
    eachFrame = Loop::Add(Turns::kEdits, &ApplyChangesToObjectsInQueue);
    beforeUndo = UndoManager::OnBeforeUndoRedo.Add(&DropAllActiveModifications);
}
const StartupHook hook{Startup::Earliest, &Start};

// Remembers a member's value from before its first change; later changes don't replace it.
void Record(const MemberEdit& before) {
    auto known = std::ranges::find_if(activeModifications, [&](const MemberEdit& edit) {
        return edit.target == before.target && edit.member == before.member;
    });
    if (known == activeModifications.end()) known = activeModifications.insert(known, before);
    known->newValue = before.member->Get(before.target);
    OnModificationRecorded.Raise(MemberEdit(*known));
}

void PushPropertyCommand(const MemberEdit& edit) {
    if (!edit.target) return;
    const std::string key(edit.member->Mark<Saveable>()->key);
    if (UndoOperationPtr command = PropertyModificationCommand::TryCreateCommand(
            edit.target->GetObject(), edit.target->DataGuid(), {{key, edit.oldValue}}, {{key, edit.newValue}}))
        UndoManager::PushAction(std::move(command));
}

// Puts the old values back. The changes stay listed until that is applied, since components ask which of their members are
// changing.
template <class Which> void Revert(Which which) {
    bool written = false;
    for (std::size_t i = 0; i < activeModifications.size(); i++) {
        const MemberEdit edit = activeModifications[i];
        if (!which(edit) || !edit.target || !edit.member->Change(edit.target, edit.oldValue)) continue;
        written = true;
        QueueApplyPropertyChanges(*edit.target);
        OnModificationRecorded.Raise({edit.target, edit.member, edit.newValue, edit.oldValue});
    }
    if (written) ApplyChangesToObjectsInQueue();
    std::erase_if(activeModifications, which);
}

}  // namespace

MonitorChangesBlock::MonitorChangesBlock(std::span<const Ref<IInspectable>> targets) : state_(std::move(spareState)) {
    for (const Ref<IInspectable>& target : targets)
        if (target)
            for (const Member* member : InspectorHelper::SavedMembers(RecordOf(*target)))
                state_.push_back({target, member, member->Get(target), {}});
}

MonitorChangesBlock::~MonitorChangesBlock() {
    for (const MemberEdit& before : state_)
        if (before.target && !before.member->Same(before.target, before.oldValue)) Record(before);
    state_.clear();
    spareState = std::move(state_);
}

void QueueApplyPropertyChanges(IInspectable& target) {
    if (!std::ranges::count(applyChangesQueue, Ref(&target))) applyChangesQueue.push_back(&target);
}

// Each object leaves the queue before its turn, or one that fails would do so again in every frame.
void ApplyChangesToObjectsInQueue() {
    while (!applyChangesQueue.empty()) {
        const Ref<IInspectable> target = applyChangesQueue.front();
        applyChangesQueue.erase(applyChangesQueue.begin());
        try {
            if (target) target->Apply(IInspectable::ApplyChangeReason::Inspector);
        } catch (...) {
            Log::Exception(std::current_exception(), target.Get());
        }
    }
}

void CommitActiveModifications() {
    if (activeModifications.empty()) return;
    ApplyChangesToObjectsInQueue();
    std::vector<MemberEdit> committed = std::exchange(activeModifications, {});
    std::erase_if(committed, [](const MemberEdit& edit) { return edit.oldValue == edit.newValue; });

    const auto step = UndoManager::BeginAggregationScope();
    InspectorApi::OnCommitChanges.Raise(committed);
    for (const MemberEdit& edit : committed) PushPropertyCommand(edit);
}

void RevertModificationsForTarget(const Ref<IInspectable>& target, const Member* only) {
    Revert([target, only](const MemberEdit& edit) { return edit.target == target && (!only || edit.member == only); });
}

void DropAllActiveModifications() {
    Revert([](const MemberEdit&) { return true; });
}

std::span<const MemberEdit> ActiveModifications() { return activeModifications; }

}  // namespace game::InspectorMemberUtil
