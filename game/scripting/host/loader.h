#pragma once

#include "game/scripting/embedding/compiler.h"
#include "game/scripting/host/properties.h"

namespace game {

// Turns the source of an entry, which is the body of a class, into a running instance. A bad script throws nothing.
struct ModScriptLoader {
    struct Loaded {
        ScriptBehaviour behaviour;
        ScriptProperties properties;
    };
    std::expected<Loaded, std::string> TryLoad(const std::string& source,
                                               const std::string& path) const;  // returns the first error if it fails
    std::vector<std::string> Errors(const std::string& source, const std::string& path, bool readProperties) const;

    std::string Wrapped(std::string_view source) const;  // the source as it is compiled, within a class
    // the messages as the author needs them, see ForAuthor
    std::vector<ScriptDiagnostic> DiagnosticsOf(const CompiledScript&, std::string_view source) const;

    ScriptCompileOptions compileOptions;
    ScriptPropertyTypeMap propertyTypes;
    std::string preamble{};  // stands first in every class. One line, so that errors name the lines of the source
};

// The settings of one entry, and the reason if it can't run.
class ModEntrySchema {
public:
    using ObjectTest = std::function<bool(const std::string& stored)>;  // whether it names an object of the level

    void Refresh(const ModScriptLoader&, const std::string& source,
                 const std::string& path);  // compiles the source only if it has changed
    const ScriptProperties& Properties() const { return properties_; }

    static bool IsFilled(const ScriptPropertyInfo&, const TextMap& values, const ObjectTest&);
    std::optional<std::string> Problem(const TextMap& values, const ObjectTest&, const std::string& missingWord) const;
    // Like Problem, but the text always begins with the path.
    std::optional<std::string> RunProblem(const std::string& path, const TextMap& values, const ObjectTest&,
                                          const std::string& missingWord) const;

    std::optional<std::string> compileError;

private:
    ScriptProperties properties_;
    std::optional<std::pair<std::string, std::string>> read_;
};

}  // namespace game
