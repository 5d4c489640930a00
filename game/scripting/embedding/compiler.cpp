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

namespace VYRGames::Scripting {

using namespace Binding;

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

    // All that a compiled script carries is in it: else one caller's sandbox could come to serve another's script.
    static std::string KeyOf(std::string_view source, const ScriptCompileOptions& options) {
        std::string text;
        for (std::size_t i = 0; i < source.size(); i++)
            if (!source.substr(i).starts_with("\r\n")) text += source[i] == '\r' ? '\n' : source[i];
        text = engine::Sha256(engine::AsBytes(text));

        const auto add = [&](const auto& names) { text += fmt::format("\x1F{}", fmt::join(names, "\x1E")); };
        text += "src=" + options.SourceName;
        add(options.DefaultUsings);  // the first that has a name wins
        add(std::set(options.DeniedNamespacePrefixes.begin(), options.DeniedNamespacePrefixes.end()));
        add(std::set(options.AssemblyAllowlist.begin(), options.AssemblyAllowlist.end()));
        add(options.Assemblies.value_or(NameList{"*"}));
        add(options.GlobalNames);
        text += fmt::format("\x1F{}\x1F{}", options.Policy ? ApiPolicyMatcher::For(&*options.Policy)->PolicyHash : "",
                            options.DebugHooks);
        if (const auto& limits = options.Limits) {
            text += fmt::format("\x1F{},{},{},{},{},{},{}", limits->MaxInstructions, limits->WallClockBudgetMs,
                                limits->WallClockCheckInterval, limits->MaxAllocationElements,
                                limits->MaxTotalAllocationElements, fmt::ptr(limits->ObjectSandbox),
                                fmt::ptr(limits->Callbacks));
            for (const engine::TypeRecord* type : limits->TrustedHostTypes) text.append(",").append(type->Name());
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
    if (options.AssemblyAllowlist.empty()) return options.Assemblies;
    std::set<std::string> modules;
    if (options.Assemblies) modules.insert(options.Assemblies->begin(), options.Assemblies->end());
    else
        for (const HostType* type : AllHostTypes()) modules.insert(type->Module);
    NameList allowed;
    for (const std::string& module : modules)
        for (const std::string& wanted : options.AssemblyAllowlist)
            if (strcasecmp(module.c_str(), wanted.c_str()) == 0) allowed.push_back(module);
    return allowed;
}

TypeResolver ResolverFor(const ScriptCompileOptions& options) {
    NameList imports{"System"};
    imports.insert(imports.end(), options.DefaultUsings.begin(), options.DefaultUsings.end());
    return {imports, ResolveAssemblies(options), options.DeniedNamespacePrefixes,
            options.Policy ? &*options.Policy : nullptr};
}

// Errors do not stop it, so that one compilation reports all that it can.
CompiledScript CompileAnew(std::string_view source, const ScriptCompileOptions& options) {
    const std::u16string text = ToUtf16(source);
    Syntax::SyntaxArena arena;
    Parsing::Parser parser(text, options.SourceName, arena);
    const Syntax::CompilationUnit* unit = UsingLowering::Lower(arena, parser.ParseCompilationUnit());
    std::vector<ScriptDiagnostic> diagnostics = parser.Diagnostics();
    unit = IteratorLowering::Lower(arena, unit);
    unit = AsyncLowering::Lower(arena, unit, diagnostics, options.DebugHooks);

    const ScriptLock lock;
    TypeResolver resolver = ResolverFor(options);
    resolver.AddUnit(*unit);
    SemanticAnalyzer::Analyze(*unit, resolver);
    if (options.DebugHooks) unit = DebugInstrumenter::Rewrite(arena, unit);
    Heap::CollectIfGrown();
    const auto program = Make<Program>();
    program->RunSettings = {resolver.Policy, options.Limits};
    Emit::Emitter::Emit(*unit, resolver, options.GlobalNames, *program, diagnostics);
    const bool failed = std::ranges::count(diagnostics, DiagnosticSeverity::Error, &ScriptDiagnostic::Severity);
    return {failed ? nullptr : std::make_shared<ScriptValue>(program), std::move(diagnostics)};
}

}  // namespace

CompiledScript ScriptCompiler::TryCompile(std::string_view source, const ScriptCompileOptions& options) {
    if (options.CacheKey == "-") return CompileAnew(source, options);
    const std::string key = options.CacheKey ? *options.CacheKey : CompileCache::KeyOf(source, options);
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

}  // namespace VYRGames::Scripting
