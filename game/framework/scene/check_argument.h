#pragma once

#include <string_view>

#include "engine/core/object.h"

namespace engine {
class Component;
}

namespace game {

// Checks something that the template must provide. False: it is missing, and the log says what, and where in the scene.
//     if (!CheckArgument(glassRenderer, "m_glassRenderer", this)) return;
bool CheckArgument(const engine::ObjectRef&, std::string_view name, const engine::Component* context);

}  // namespace game
