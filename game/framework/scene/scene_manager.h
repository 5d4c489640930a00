#pragma once

#include "engine/scene/scenes.h"

namespace game::RuntimeEditorSceneManager {

// Any scene is being loaded. What builds menus or applies data waits for that to end.
inline bool IsLoading() { return engine::Scenes::Loading(); }

}  // namespace game::RuntimeEditorSceneManager
