#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/scripting/embedding/compiler.h"

namespace game::Tests {

// Common namespaces, no cache, and no restrictions.
ScriptCompileOptions OpenOptions();
// The restrictions for a stranger's script: only safe types, the test's `Log` and `Probe`, and small budgets.
ScriptCompileOptions GuardedOptions();

// Runs the script, and returns all values that it gave to Log.Add as text, each followed by a blank. After an error, it
// returns "compile: message" or "TypeName: message" instead.
std::string Run(std::string_view source, const ScriptCompileOptions& = GuardedOptions(),
                const ScriptHost& = ScriptHost::Default());
std::string TakeLog();

struct Case {
    const char *source, *expected;
};
const std::vector<Case>& LanguageCases();

}  // namespace game::Tests
