#pragma once

#include "engine/scene/scenes.h"
#include "game/framework/names.h"

namespace VYRGames::RuntimeEditorSceneManager {

// Any scene is being loaded. What builds menus or applies data waits for that to end.
inline bool IsLoading() { return engine::Scenes::Loading(); }

}  // namespace VYRGames::RuntimeEditorSceneManager
