#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "engine/types/member.h"

namespace game {

class ApiPolicyMatcher;
using NameList = std::vector<std::string>;

// A name covers all its overloads; constructors are ".ctor". Rules for one type add up. A rule without `allow` and `readOnly`
// is open: it allows all that it does not deny.
struct ScriptMemberRule {
    std::string type;
    NameList allow{};     // members that scripts may read, call and write
    NameList readOnly{};  // members that scripts may read and call
    NameList deny{};      // takes precedence over the other lists
    NameList pure{};      // members without side effects, which scripts may also use on objects that they may only look at
};

// Members of `type` are served by the public static ones of `target`, which get the receiver first if they take an object.
struct ScriptRedirect {
    std::string type, target;
    NameList members{};      // empty: all
    bool inherited = false;  // scripts may also call them bare, as if their class derived from it

    bool Covers(std::string_view name) const;
};

// Which host types and members scripts may reach, by full name: "Engine.Curve+Key", "System.Collections.Generic.List`1".
// A namespace covers those below it; "Engine.*" only those. An assembly is a module of the engine's registry.
// The first check, or compilation, freezes a policy: later edits count only in a Clone.
struct ScriptApiPolicy {
    NameList allowedNamespaces, allowedTypes, allowedAssemblies, deniedNamespaces, deniedTypes;
    std::vector<ScriptMemberRule> members;
    std::vector<ScriptRedirect> redirects;
    std::map<std::string, std::string> notes;  // texts for errors about a namespace, a type or "Type.member"

    static ScriptApiPolicy SafeBase();  // the library, the engine's maths, and a look at where objects are
    ScriptApiPolicy Clone() const;
    std::string ToJson() const;                              // equal policies give equal texts
    static ScriptApiPolicy FromJson(std::string_view json);  // throws engine::FormatError

    bool IsFrozen() const { return matcher_; }
    bool IsTypeAllowed(const engine::TypeRecord&) const;
    bool IsMemberAllowed(const engine::Member&, bool write) const;
    bool IsMemberPure(const engine::Member&) const;
    bool IsMemberRedirected(const engine::Member& member) const { return !RedirectTargetsOf(member).empty(); }
    std::vector<const engine::Member*> RedirectTargetsOf(const engine::Member&) const;

private:
    friend class ApiPolicyMatcher;

    mutable const ApiPolicyMatcher* matcher_ = nullptr;
};

struct ScriptNamespaceDenylist {
    static NameList DefaultPrefixes() { return {"VYRGames.SnagwireSdk"}; }
    // Whether the namespace is one of these, or lies below one
    static bool IsDenied(std::string_view ns, std::span<const std::string> prefixes);
};

}  // namespace game
