#include "game/scripting/host/loader.h"

#include <fmt/format.h>

#include <algorithm>

#include "game/scripting/host/author_errors.h"
#include "game/scripting/vm/budget.h"

namespace game {
namespace {

using Errors = std::vector<std::string>;

constexpr std::string_view kHead = "class Script{";

std::expected<ModScriptLoader::Loaded, Errors> Load(const ModScriptLoader& loader, const std::string& source,
                                                    const std::string& path, bool readProperties) {
    ScriptPropertyReader::Result read{{}, loader.Wrapped(source)};
    if (readProperties) {
        auto result = ScriptPropertyReader::TryRead(read.compilable, path, loader.propertyTypes);
        if (!result) return std::unexpected(Errors{result.error()});
        read = std::move(*result);
    }
    const CompiledScript script = ScriptCompiler::TryCompile(read.compilable, loader.compileOptions);
    if (script.IsValid()) {
        constexpr std::chrono::milliseconds kMostForFields(50);
        const scripting::Budget::Share share(kMostForFields);
        if (auto behaviour = ScriptBehaviour::TryLoad(script))
            return ModScriptLoader::Loaded{*behaviour, std::move(read.properties)};
        return std::unexpected(Errors{path + ": the script could not be started"});
    }
    Errors errors;
    for (const ScriptDiagnostic& each : loader.DiagnosticsOf(script, source))
        if (each.severity == DiagnosticSeverity::Error)
            errors.push_back(fmt::format("{}({}): {}", path, each.location.line, each.message));
    return std::unexpected(errors);
}

}  // namespace

// The brace has its own line, or a comment on the last would swallow it.
std::string ModScriptLoader::Wrapped(std::string_view source) const {
    return fmt::format("{}{}{}\n}}", kHead, preamble, source);
}
std::vector<ScriptDiagnostic> ModScriptLoader::DiagnosticsOf(const CompiledScript& script, std::string_view source) const {
    return ForAuthor(script.Diagnostics(), source, kHead.size() + preamble.size());
}

std::expected<ModScriptLoader::Loaded, std::string> ModScriptLoader::TryLoad(const std::string& source,
                                                                             const std::string& path) const {
    auto loaded = Load(*this, source, path, true);
    if (!loaded) return std::unexpected(loaded.error().front());
    return std::move(*loaded);
}

std::vector<std::string> ModScriptLoader::Errors(const std::string& source, const std::string& path,
                                                 bool readProperties) const {
    const auto loaded = Load(*this, source, path, readProperties);
    return loaded ? std::vector<std::string>() : loaded.error();
}

void ModEntrySchema::Refresh(const ModScriptLoader& loader, const std::string& source, const std::string& path) {
    if (read_ && read_->first == source && read_->second == path) return;
    read_ = {source, path};
    const auto loaded = loader.TryLoad(source, path);
    properties_ = loaded ? loaded->properties : ScriptProperties();
    compileError = loaded ? std::nullopt : std::optional(loaded.error());
}

bool ModEntrySchema::IsFilled(const ScriptPropertyInfo& property, const TextMap& values, const ObjectTest& exists) {
    if (!property.IsFilled(values)) return false;
    const std::string stored = property.ValueOrDefault(values);
    if (property.kind == ScriptPropertyKind::Object) return exists(stored);
    return property.kind != ScriptPropertyKind::ObjectList ||
           std::ranges::all_of(ScriptPropertyInfo::ListItems(stored), exists);
}

std::optional<std::string> ModEntrySchema::Problem(const TextMap& values, const ObjectTest& exists,
                                                   const std::string& missingWord) const {
    if (compileError) return compileError;
    std::vector<std::string> labels;
    for (const ScriptPropertyInfo& property : properties_)
        if (!IsFilled(property, values, exists)) labels.push_back(property.label);
    if (labels.empty()) return {};
    return fmt::format("{}: {}", missingWord, fmt::join(labels, ", "));
}

std::optional<std::string> ModEntrySchema::RunProblem(const std::string& path, const TextMap& values,
                                                      const ObjectTest& exists, const std::string& missingWord) const {
    const std::optional<std::string> problem = Problem(values, exists, missingWord);
    return problem && !compileError ? path + ": " + *problem : problem;
}

}  // namespace game
