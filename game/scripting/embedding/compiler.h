#pragma once

#include <optional>
#include <set>

#include "game/scripting/embedding/compiled_script.h"
#include "game/scripting/embedding/exceptions.h"
#include "game/scripting/sandbox/policy.h"

namespace game {

// Without a policy, scripts can use every type of the registry. Set one for all scripts that aren't our own.
struct ScriptCompileOptions {
    NameList defaultUsings;              // added to "System"
    NameList assemblyAllowlist;          // modules, in any letter case; empty: all
    std::optional<NameList> assemblies;  // the modules to bind to; none: all
    NameList deniedNamespacePrefixes = ScriptNamespaceDenylist::DefaultPrefixes();
    std::map<std::string, std::string> typeSynonyms;  // "Label": the full name of the type that it stands for
    std::optional<ScriptApiPolicy> policy;
    std::optional<ScriptExecutionLimits> limits;
    std::optional<std::string> cacheKey;  // used instead of a key that is made of source and options; "-": never cached
    bool debugHooks = false;
    std::set<std::string> globalNames;  // names that, when nothing else has them, read the globals of the ScriptHost
    std::string sourceName = "<script>";
};

// For any thread. Source text is UTF-8. The last 64 scripts are cached. Equal source and options give the same script again,
// and its static fields keep their values.
struct ScriptCompiler {
    // Throws ScriptCompileException
    static CompiledScript Compile(std::string_view source, const ScriptCompileOptions& = {});
    // Call IsValid on the result
    static CompiledScript TryCompile(std::string_view source, const ScriptCompileOptions& = {});

    // Prepares the compiler, so that the first script doesn't take longer than others
    static int Warmup(const ScriptCompileOptions& = {});
    static void ClearCache();
    static void ClearReflectionCache();
};

}  // namespace game
