#pragma once

#include "engine/types/record.h"
#include "game/scripting/ide/workspace.h"
#include "game/scripting/sandbox/policy.h"

namespace game {

using ApiTypes = std::vector<const engine::TypeRecord*>;

struct ScriptApiMember {
    std::string kind;  // "method", "property", "field", or "enum" for a value of an enumeration
    std::string name;
    std::string signature;  // "Speed(SceneObject truck) : float"
    std::string returns;
    bool isStatic = false, readOnly = false;
    std::string description{}, example{};
};

struct ScriptApiType {
    std::string name, fullName;
    std::string kind;  // "class", "struct", "interface" or "enum"
    std::string description{}, example{};
    bool restricted = false;  // the policy hides a member, or forbids to write one
    std::vector<ScriptApiMember> members{};
};

// Describes for people what scripts can use. The keys of the texts are the type's short name or "Type.Member". If a text is
// missing, the member's engine::Doc is used.
struct ScriptApiReference {
    static std::vector<ScriptApiType> Build(const ApiTypes&, const ScriptApiPolicy*, const TextMap& descriptions,
                                            const TextMap& examples, const NameList& deniedNamespacePrefixes);
    static Json::List ToJson(const std::vector<ScriptApiType>&);
};

}  // namespace game
