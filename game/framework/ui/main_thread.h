#pragma once

#include <functional>
#include <string_view>

#include "engine/core/object.h"

namespace game {

// For operations that any thread may call. On the main thread, the function runs at once. On others, the operation's name is
// logged and the function runs in the next frame. It doesn't run if the object was destroyed, so it may use the object.
void OnMainThread(const engine::Object&, std::string_view operation, std::function<void()>);

}  // namespace game
