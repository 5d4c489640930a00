#include "game/RuntimeEditor/package_runtime_editor/inspector/editor_state.h"

namespace VYRGames::RuntimeEditor::Inspector {

// There is no editor yet.
bool EditorState::IsLoadingScene() { return false; }
bool EditorState::IsLoadingData() { return false; }
bool EditorState::IsPlacingProp() { return false; }
bool EditorState::IsEditing() { return false; }
bool EditorState::WasMemberLoaded(const IInspectable&, const engine::Member&) { return false; }

}  // namespace VYRGames::RuntimeEditor::Inspector
