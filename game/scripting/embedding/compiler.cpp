#include "game/scripting/embedding/compiler.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <strings.h>

#include <algorithm>
#include <list>

#include "engine/assets/hash.h"
#include "game/scripting/binding/async_lowering.h"
#include "game/scripting/binding/debug_instrumenter.h"
#include "game/scripting/binding/iterator_lowering.h"
#include "game/scripting/binding/semantic_analyzer.h"
#include "game/scripting/binding/using_lowering.h"
#include "game/scripting/emitter/emitter.h"
#include "game/scripting/parsing/parser.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/host_member_cache.h"

namespace game {

using namespace scripting;

namespace {

class CompileCache {
public:
    static std::optional<CompiledScript> TryGet(const std::string& key) {
        const ScriptLock lock;
        const auto found = std::ranges::find(Entries(), key, &Entry::first);
        if (found == Entries().end()) return {};
        Entries().splice(Entries().begin(), Entries(), found);
        return found->second;
    }

    static void Add(const std::string& key, const CompiledScript& script) {
        const ScriptLock lock;
        if (TryGet(key)) return;
        Entries().emplace_front(key, script);
        if (Entries().size() > kCapacity) Entries().pop_back();
    }

    static void Clear() {
        const ScriptLock lock;
        Entries().clear();
    }

    // The key holds all that a compiled script depends on, or one caller's sandbox could come to serve another's script.
    static std::string KeyOf(std::string_view source, const ScriptCompileOptions& options) {
        std::string text;
        for (std::size_t i = 0; i < source.size(); i++)
            if (!source.substr(i).starts_with("\r\n")) text += source[i] == '\r' ? '\n' : source[i];
        text = engine::Sha256(engine::AsBytes(text));

        const auto add = [&](const auto& names) { text += fmt::format("\x1F{}", fmt::join(names, "\x1E")); };
        text += "src=" + options.sourceName;
        add(options.defaultUsings);  // in their own order, since the first namespace that has a name wins
        add(std::set(options.deniedNamespacePrefixes.begin(), options.deniedNamespacePrefixes.end()));
        add(std::set(options.assemblyAllowlist.begin(), options.assemblyAllowlist.end()));
        add(options.assemblies.value_or(NameList{"*"}));
        add(options.globalNames);
        for (const auto& [name, type] : options.typeSynonyms) text += fmt::format("\x1F{}={}", name, type);
        text += fmt::format("\x1F{}\x1F{}", options.policy ? ApiPolicyMatcher::For(&*options.policy)->policyHash : "",
                            options.debugHooks);
        if (const auto& limits = options.limits) {
            text += fmt::format("\x1F{},{},{},{},{},{},{}", limits->maxInstructions, limits->wallClockBudgetMs,
                                limits->wallClockCheckInterval, limits->maxAllocationElements,
                                limits->maxTotalAllocationElements, fmt::ptr(limits->objectSandbox),
                                fmt::ptr(limits->callbacks));
            for (const engine::TypeRecord* type : limits->trustedHostTypes) text.append(",").append(type->Name());
        }
        return engine::Sha256(engine::AsBytes(text));
    }

private:
    using Entry = std::pair<std::string, CompiledScript>;
    static constexpr std::size_t kCapacity = 64;

    static std::list<Entry>& Entries() {  // the one used last comes first
        static auto* const entries = new std::list<Entry>;
        return *entries;
    }
};

std::optional<NameList> ResolveAssemblies(const ScriptCompileOptions& options) {
    if (options.assemblyAllowlist.empty()) return options.assemblies;
    std::set<std::string> modules;
    if (options.assemblies) modules.insert(options.assemblies->begin(), options.assemblies->end());
    else
        for (const HostType* type : AllHostTypes()) modules.insert(type->module);
    NameList allowed;
    for (const std::string& module : modules)
        for (const std::string& wanted : options.assemblyAllowlist)
            if (strcasecmp(module.c_str(), wanted.c_str()) == 0) allowed.push_back(module);
    return allowed;
}

TypeResolver ResolverFor(const ScriptCompileOptions& options) {
    NameList imports{"System"};
    imports.insert(imports.end(), options.defaultUsings.begin(), options.defaultUsings.end());
    return {imports, ResolveAssemblies(options), options.deniedNamespacePrefixes,
            options.policy ? &*options.policy : nullptr, options.typeSynonyms};
}

// Errors do not stop it, so that one compilation reports all that it can.
CompiledScript CompileAnew(std::string_view source, const ScriptCompileOptions& options) {
    const std::u16string text = ToUtf16(source);
    scripting::SyntaxArena arena;
    scripting::Parser parser(text, options.sourceName, arena);
    const scripting::CompilationUnit* unit = UsingLowering::Lower(arena, parser.ParseCompilationUnit());
    std::vector<ScriptDiagnostic> diagnostics = parser.Diagnostics();
    unit = IteratorLowering::Lower(arena, unit);
    unit = AsyncLowering::Lower(arena, unit, diagnostics, options.debugHooks);

    const ScriptLock lock;
    TypeResolver resolver = ResolverFor(options);
    resolver.AddUnit(*unit);
    SemanticAnalyzer::Analyze(*unit, resolver);
    if (options.debugHooks) unit = DebugInstrumenter::Rewrite(arena, unit);
    Heap::CollectIfGrown();
    const auto program = Make<Program>();
    program->runSettings = {resolver.policy, options.limits};
    scripting::Emitter::Emit(*unit, resolver, options.globalNames, *program, diagnostics);
    const bool failed = std::ranges::count(diagnostics, DiagnosticSeverity::Error, &ScriptDiagnostic::severity);
    return {failed ? nullptr : std::make_shared<ScriptValue>(program), std::move(diagnostics)};
}

}  // namespace

CompiledScript ScriptCompiler::TryCompile(std::string_view source, const ScriptCompileOptions& options) {
    if (options.cacheKey == "-") return CompileAnew(source, options);
    const std::string key = options.cacheKey ? *options.cacheKey : CompileCache::KeyOf(source, options);
    if (std::optional<CompiledScript> known = CompileCache::TryGet(key)) return *known;
    CompiledScript script = CompileAnew(source, options);
    if (script.IsValid()) CompileCache::Add(key, script);
    return script;
}

CompiledScript ScriptCompiler::Compile(std::string_view source, const ScriptCompileOptions& options) {
    CompiledScript script = TryCompile(source, options);
    if (!script.IsValid()) throw ScriptCompileException(script.Diagnostics());
    return script;
}

int ScriptCompiler::Warmup(const ScriptCompileOptions& options) {
    const ScriptLock lock;
    return HostMemberCache::WarmUp(
        [resolver = ResolverFor(options)](const HostType& type) { return resolver.IsTypeDenied(type); });
}

void ScriptCompiler::ClearCache() { CompileCache::Clear(); }
void ScriptCompiler::ClearReflectionCache() { ApiPolicyMatcher::ResetAll(); }

}  // namespace game
