#pragma once

#include <optional>
#include <set>

#include "game/scripting/binding/member_cache.h"
#include "game/scripting/sandbox/policy.h"
#include "game/scripting/vm/host_type.h"

namespace game {

// A frozen policy, ready to answer. Equal policies share one, which lasts for the whole run. Hold the ScriptLock to ask.
class ApiPolicyMatcher {
    using HostType = scripting::HostType;
    using HostMember = scripting::HostMember;

public:
    static const ApiPolicyMatcher* For(const ScriptApiPolicy*);  // null for null
    static void ResetAll();                                      // forgets the answers so far
    static bool IsRuntimeType(const HostType&);                  // generated code needs these under any policy

    bool AllowsType(const HostType&) const;
    bool AllowsMember(const HostMember&, bool write) const;
    bool IsPure(const HostMember&) const;

    // The type that serves this member instead. Empty: the member isn't redirected. Null: it is redirected to a type that
    // does not exist.
    std::optional<const HostType*> FindRedirect(const HostType&, std::string_view name, bool includeBaseTypes) const;
    const HostType* InheritedRedirectTarget(std::string_view name) const;

    bool HasNotes() const { return !policy_.notes.empty(); }
    const std::string* NoteFor(std::string_view name) const;  // also finds notes for the part before a dot

    const std::string policyHash;  // SHA-256 of the JSON text
    const uint32_t id;             // counts from 1

private:
    using NameSet = std::set<std::string, std::less<>>;
    struct CompiledMemberRule {
        NameSet allowed, readOnly, denied, pure;
        bool IsOpen() const { return allowed.empty() && readOnly.empty(); }
    };

    ApiPolicyMatcher(const ScriptApiPolicy&, std::string hash, uint32_t id);
    bool JudgeType(const HostType&) const;
    bool JudgeMember(const HostMember&, bool write) const;
    const CompiledMemberRule* RuleFor(const HostType&) const;

    const ScriptApiPolicy policy_;
    NameSet allowedTypes_, deniedTypes_, redirectTargets_;
    std::map<std::string, CompiledMemberRule, std::less<>> rules_;
    mutable scripting::MemberCache<bool> types_, reads_, writes_;
};

// Calls that serve a type are made on its objects, as GetComponent, if they take one first, and else on the type, as Find.
bool IsCalledOnType(const scripting::HostMember& serving);

constexpr int kCostOfAdvice = 5000;  // charged as instructions, since a script could ask for advice again and again
// Text for the message that a type has no such member: similar names that it has and the policy allows, the most similar
// first.
std::string OfferedMembers(const ApiPolicyMatcher*, const scripting::HostType&, std::string_view name, bool isStatic);

}  // namespace game
