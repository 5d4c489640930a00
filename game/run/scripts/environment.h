#pragma once

#include "game/scripting/host/script_entry.h"

// What the scripts of a level may use, and how much of it. Both are put together once, at the first call.
namespace game::ScriptEnvironment {

const ModScriptLoader& Loader();
const ScriptEntryContext& EntryContext();

}  // namespace game::ScriptEnvironment
