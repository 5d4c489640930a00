#pragma once

namespace game::RuntimeEditorSceneManager {

// A scene of the level editor is being loaded. There is no level editor yet.
inline bool IsLoading() { return false; }

}  // namespace game::RuntimeEditorSceneManager
