#pragma once

#include "game/scripting/binding/script_type.h"
#include "game/scripting/sandbox/policy_matcher.h"
#include "game/scripting/syntax/types.h"

namespace game::scripting {

// Turns the names that one script writes into types. What it may not see is as if it did not exist.
// Null: no such type. Nothing is reported here. Hold the ScriptLock.
class TypeResolver {
public:
    using Parts = std::span<const std::string>;

    // `assemblies`: the modules to look in; none: all. The types that generated code needs are always there.
    TypeResolver(const NameList& imports, std::optional<NameList> assemblies, NameList deniedNamespacePrefixes,
                 const ScriptApiPolicy*, std::map<std::string, std::string> synonyms = {});

    // Adds the unit's usings, except static ones and aliases. Types of the unit hide host types with the same names.
    void AddUnit(const CompilationUnit&);

    const HostType* ResolveType(Parts);
    const HostType* ResolveGenericTypeDefinition(Parts, std::size_t arity);
    const HostType* ResolveTypeRef(const TypeRef*);  // also null for a class of the script, and for null
    bool IsTypeDenied(const HostType&) const;

    void RegisterScriptType(const ScriptType& type) { scriptTypes[type.name] = &type; }
    const ScriptType* ResolveScriptType(std::string_view name) const;

    const NameList& GetCandidateTypeNames();       // used for "did you mean" messages
    const std::string* PolicyNoteOf(Parts) const;  // also finds the note if the name is only the end of a full one

    const ApiPolicyMatcher* const policy;  // may be null
    std::map<std::string, const ScriptType*, std::less<>> scriptTypes;

private:
    void AddImport(const std::string&);
    const HostType* Find(std::string_view fullName) const;
    const HostType* Search(Parts, const std::string& dotted);

    NameList imports_;
    std::optional<NameList> assemblies_;
    NameList deniedPrefixes_;
    std::map<std::string, std::string> synonyms_;
    std::unordered_map<std::string, const HostType*> known_;
    NameList candidates_;
};

std::string Dotted(TypeResolver::Parts);

}  // namespace game::scripting
