#pragma once

#include <string_view>

#include "engine/core/object.h"

namespace engine {
class Component;
}

namespace game {

// For what a template was to fill in. False: it is missing, and the log says what, and where in the scene it is needed.
//     if (!CheckArgument(glassRenderer, "m_glassRenderer", this)) return;
bool CheckArgument(const engine::ObjectRef&, std::string_view name, const engine::Component* context);

}  // namespace game
