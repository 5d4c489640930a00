#pragma once

#include <functional>

#include "engine/core/event.h"
#include "engine/core/task.h"

// Starting the line to the backend. Main thread only, like everything online.
namespace game::ParseUtil {

// Whatever goes online awaits this first. It waits for no server, so the task is done when it returns. Where ParseCfg
// names no backend it fails quietly, and so does every call after it.
engine::Task<> InitializeParse();
engine::Task<> ConnectAnew();  // after the player has chosen another backend
bool IsInitialized();
inline constinit engine::Event<> onOtherServer;  // what the player has typed for the former one mustn't go there

void RegisterInitializationCallback(std::function<void()>);  // runs once; at once if the line is up already

}  // namespace game::ParseUtil
