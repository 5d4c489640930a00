#pragma once

#include <functional>

#include "engine/scene/scene_object.h"

namespace game {

using DestroyCallback = std::function<void(const engine::Ref<engine::SceneObject>&)>;

// Calls the function when the object is destroyed, while it and its components still exist; at once when that has happened
// already, or happens right now. Objects that were never active end without a call.
void AddDestroyCallback(const engine::Ref<engine::SceneObject>&, DestroyCallback);

}  // namespace game
