#pragma once

#include "engine/core/task.h"
#include "engine/types/value.h"
#include "game/scripting/embedding/script_task.h"

namespace game {

// Lets a test await work of the engine. The work stops when the run ends, so the script never goes on after that.
ScriptTask Awaited(engine::Task<engine::Value> work);

}  // namespace game
