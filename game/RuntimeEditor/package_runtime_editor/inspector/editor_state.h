#pragma once

#include "game/RuntimeEditor/package_runtime_editor/inspector/names.h"

// All that the inspector asks about the editor around it.
namespace VYRGames::RuntimeEditor::Inspector::EditorState {

bool IsLoadingScene();
bool IsLoadingData();
bool IsPlacingProp();
bool IsEditing();  // an editor runs, and is not in play mode
bool WasMemberLoaded(const IInspectable&, const engine::Member&);

}  // namespace VYRGames::RuntimeEditor::Inspector::EditorState
