#pragma once

#include <functional>
#include <string_view>

#include "engine/core/object.h"

namespace game {

// For operations that any thread may ask for. On the main thread the function runs at once. Elsewhere the log names the
// operation, and it runs with the next frame. Either way only while the object lives, so it may capture that.
void OnMainThread(const engine::Object&, std::string_view operation, std::function<void()>);

}  // namespace game
