#include "game/editor/inspector/inspector_api.h"

#include <algorithm>

#include "engine/scene/find.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/controls/inspector_control.h"
#include "game/editor/inspector/document/edit_history.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/editor/inspector/member_util.h"

using namespace engine;

namespace game {

void InspectorApi::DirtyControlsForTarget(const IInspectable& target) {
    for (InspectorControl* control : Find::All<InspectorControl>())
        if (control->IsActiveTarget(&target)) control->DirtyControl();
    BoundMember::onWritten.Raise(target);  // tells rows in documents
}

void InspectorApi::DirtyControlsForMember(const IInspectable& target, std::string_view memberName) {
    const Member* const member = InspectorHelper::GetReadableMember(RecordOf(target), memberName);
    if (!member) return;
    for (InspectorControl* control : Find::All<InspectorControl>())
        if (control->IsControlFor(*member)) control->DirtyControl();
    BoundMember::onWritten.Raise(target);
}

void InspectorApi::DirtyControlsForMembers(const IInspectable& target, std::span<const std::string_view> memberNames) {
    for (const std::string_view name : memberNames) DirtyControlsForMember(target, name);
}

bool InspectorApi::MemberDirty(const IInspectable& target, const Member& member) {
    return std::ranges::any_of(InspectorMemberUtil::ActiveModifications(), [&](const MemberEdit& edit) {
        return edit.target.Get() == &target && edit.member == &member;
    });
}

}  // namespace game
