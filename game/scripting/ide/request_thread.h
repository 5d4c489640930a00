#pragma once

#include <functional>

namespace game {

// A thread for work that blocks for long and needs the main thread meanwhile. On `Workers` it could wait for ever, since a
// game whose time is stepped waits for all of these. When the program ends, this calls `stop` and waits for the work.
void BeginRequestThread(std::function<void()> work, std::function<void()> stop);

}  // namespace game
