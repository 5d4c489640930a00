#pragma once

#include <functional>

namespace engine::Application {

// Asked when the player closes the window. False: something must be settled first. Whoever says so calls Quit.
inline std::function<bool()> mayClose;

}  // namespace engine::Application
