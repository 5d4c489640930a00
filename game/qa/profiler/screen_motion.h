#pragma once

#include <cstdint>

// Whether the picture stands still. Looks once a second, while a test runs. Main thread.
namespace game::SnagwireScreenMotion {

void Begin();
void End();
int64_t StaticMs();  // for how long; -1: nobody looks, or there is no picture yet

}  // namespace game::SnagwireScreenMotion
