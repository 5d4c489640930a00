#pragma once

#include <span>
#include <vector>

#include "game/editor/inspector/inspector_api.h"

// The way of every edit in the editor's inspector. Rows write members directly; what they changed is pending until it is
// committed as one undo step, or reverted. An undo or redo reverts all that is pending first.
namespace game::InspectorMemberUtil {

// Records what happens to the saved members of these targets while it lives: also what a setter changes on the side.
class MonitorChangesBlock {
public:
    explicit MonitorChangesBlock(std::span<const engine::Ref<IInspectable>> targets);
    MonitorChangesBlock(const MonitorChangesBlock&) = delete;
    ~MonitorChangesBlock();

private:
    std::vector<MemberEdit> state_;
};

void QueueApplyPropertyChanges(IInspectable&);  // applies them once, after this frame's updates
void ApplyChangesToObjectsInQueue();

void CommitActiveModifications();
void RevertModificationsForTarget(const engine::Ref<IInspectable>&, const engine::Member* only = nullptr);
void DropAllActiveModifications();
// Edits that haven't been confirmed yet: at most one for each target and member
std::span<const MemberEdit> ActiveModifications();

inline constinit engine::Event<const MemberEdit&> OnModificationRecorded;  // raised when an edit is recorded or reverted

}  // namespace game::InspectorMemberUtil
