#include "game/RuntimeEditor/package_runtime_editor/inspector/inspector_api.h"

namespace VYRGames::RuntimeEditor::Inspector {

// There are no rows yet.
void InspectorApi::DirtyControlsForTarget(const IInspectable&) {}
void InspectorApi::DirtyControlsForMember(const IInspectable&, std::string_view) {}
void InspectorApi::DirtyControlsForMembers(const IInspectable&, std::span<const std::string_view>) {}
bool InspectorApi::MemberDirty(const IInspectable&, const engine::Member&) { return false; }

}  // namespace VYRGames::RuntimeEditor::Inspector
