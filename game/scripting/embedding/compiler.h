#pragma once

#include <optional>
#include <set>

#include "game/scripting/embedding/compiled_script.h"
#include "game/scripting/embedding/exceptions.h"
#include "game/scripting/sandbox/policy.h"

namespace game {

// Without a policy a script reaches every type of the registry: give one for any script that is not our own.
struct ScriptCompileOptions {
    NameList defaultUsings;              // after "System"
    NameList assemblyAllowlist;          // modules, in any letter case; empty: all
    std::optional<NameList> assemblies;  // the modules to bind to; none: all
    NameList deniedNamespacePrefixes = ScriptNamespaceDenylist::DefaultPrefixes();
    std::optional<ScriptApiPolicy> policy;
    std::optional<ScriptExecutionLimits> limits;
    std::optional<std::string> cacheKey;  // in place of one made of source and options; "-": never cached
    bool debugHooks = false;
    std::set<std::string> globalNames;  // names that, when nothing else has them, read the globals of the ScriptHost
    std::string sourceName = "<script>";
};

// For any thread. Source text is UTF-8. The 64 scripts used last are kept, and given again for equal source and options,
// with their static fields as they are.
struct ScriptCompiler {
    static CompiledScript Compile(std::string_view source, const ScriptCompileOptions& = {});  // or ScriptCompileException
    static CompiledScript TryCompile(std::string_view source, const ScriptCompileOptions& = {});  // ask it whether IsValid

    static int Warmup(const ScriptCompileOptions& = {});  // so that the first script compiles as fast as the rest
    static void ClearCache();
    static void ClearReflectionCache();
};

}  // namespace game
