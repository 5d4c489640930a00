#pragma once

#include <span>
#include <string_view>

#include "engine/core/event.h"
#include "engine/types/value.h"
#include "game/editor/inspector/names.h"

namespace game {

// A change that the inspector has made to one member of a data component.
struct MemberEdit {
    engine::Ref<IInspectable> target;
    const engine::Member* member = nullptr;
    engine::Value oldValue, newValue;
};
using ValueSetArgs = MemberEdit;

// How the game hears of edits in the editor's inspector, and tells it of changes that it did not make.
namespace InspectorApi {

// Raised once for each finished edit. What handlers push to the undo manager is part of the same step.
inline constinit engine::Event<std::span<const MemberEdit>> OnCommitChanges;
// Raised for each value that a row writes. If handlers change saved members of the same target, these belong to the edit,
// too.
inline constinit engine::Event<const ValueSetArgs&> OnValueSetFromInspector;

// Makes the rows of this target show its values anew after this frame.
void DirtyControlsForTarget(const IInspectable&);
void DirtyControlsForMember(const IInspectable&, std::string_view memberName);
void DirtyControlsForMembers(const IInspectable&, std::span<const std::string_view> memberNames);

bool MemberDirty(const IInspectable&, const engine::Member&);  // whether an edit of this member is still going on

}  // namespace InspectorApi
}  // namespace game
