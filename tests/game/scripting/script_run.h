#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/scripting/embedding/compiler.h"

namespace game::Tests {

// With the usual usings, never cached, and without a policy.
ScriptCompileOptions OpenOptions();
// As for a stranger's script: the safe base, the test's `Log` and `Probe`, and small budgets.
ScriptCompileOptions GuardedOptions();

// What the script gave to Log.Add, each followed by a blank, then the text of its value. In its place a failure:
// "compile: message" or "TypeName: message".
std::string Run(std::string_view source, const ScriptCompileOptions& = GuardedOptions(),
                const ScriptHost& = ScriptHost::Default());
std::string TakeLog();

struct Case {
    const char *source, *expected;
};
const std::vector<Case>& LanguageCases();

}  // namespace game::Tests
