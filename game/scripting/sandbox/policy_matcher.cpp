#include "game/scripting/sandbox/policy_matcher.h"

#include <algorithm>

#include "engine/assets/hash.h"
#include "game/scripting/vm/host_member_cache.h"

namespace VYRGames::Scripting {

using namespace VirtualMachine;

namespace {

std::map<std::string, const ApiPolicyMatcher*>& Shared() {
    static auto* const byText = new std::map<std::string, const ApiPolicyMatcher*>;
    return *byText;
}

const std::string& ListedName(const HostType& type) { return (type.Definition ? *type.Definition : type).Name; }

bool NamespaceMatches(std::string_view ns, const NameList& patterns) {
    return std::ranges::any_of(patterns, [&](const std::string& pattern) {
        if (pattern.ends_with(".*")) return ns.starts_with(std::string_view(pattern).substr(0, pattern.size() - 1));
        return ScriptNamespaceDenylist::IsDenied(ns, {&pattern, 1});
    });
}

bool Covers(const ScriptRedirect& redirect, std::string_view name) {
    return !redirect.Type.empty() && !redirect.Target.empty() &&
           (std::ranges::count(redirect.Members, name) || std::ranges::all_of(redirect.Members, &std::string::empty));
}

}  // namespace

const ApiPolicyMatcher* ApiPolicyMatcher::For(const ScriptApiPolicy* policy) {
    if (!policy) return nullptr;
    const ScriptLock lock;
    if (policy->matcher_) return policy->matcher_;
    const std::string text = policy->ToJson();
    const ApiPolicyMatcher*& matcher = Shared()[text];
    if (!matcher) matcher = new ApiPolicyMatcher(*policy, engine::Sha256(engine::AsBytes(text)), uint32_t(Shared().size()));
    return policy->matcher_ = matcher;
}

void ApiPolicyMatcher::ResetAll() {
    const ScriptLock lock;
    for (const auto& [text, matcher] : Shared())
        for (auto* answers : {&matcher->types_, &matcher->reads_, &matcher->writes_}) answers->Clear();
}

ApiPolicyMatcher::ApiPolicyMatcher(const ScriptApiPolicy& policy, std::string hash, uint32_t id)
    : PolicyHash(std::move(hash)),
      Id(id),
      policy_(policy),
      allowedTypes_(policy.AllowedTypes.begin(), policy.AllowedTypes.end()),
      deniedTypes_(policy.DeniedTypes.begin(), policy.DeniedTypes.end()) {
    const auto add = [](NameSet& set, const NameList& names) {
        set.insert(names.begin(), names.end());
        set.erase("");  // as the JSON text does, by which matchers are shared
    };
    for (const ScriptMemberRule& given : policy.Members) {
        CompiledMemberRule& rule = rules_[given.Type];
        add(rule.allowed, given.Allow);
        add(rule.readOnly, given.ReadOnly);
        add(rule.denied, given.Deny);
        add(rule.pure, given.Pure);
    }
    for (const ScriptRedirect& redirect : policy.Redirects)
        if (!redirect.Type.empty()) redirectTargets_.insert(redirect.Target);
}

bool ApiPolicyMatcher::IsRuntimeType(const HostType& type) {
    return type.Library && type.Namespace == "VYRGames.Scripting.VirtualMachine";
}

bool ApiPolicyMatcher::AllowsType(const HostType& type) const {
    return types_.GetOrAdd(&type, [&] { return JudgeType(type); });
}

bool ApiPolicyMatcher::JudgeType(const HostType& type) const {
    if (type.Kind == TypeKind::Parameter || IsRuntimeType(type)) return true;
    if (type.Kind == TypeKind::Array && type.Definition) return AllowsType(*type.Element());
    if (type.Definition)
        return AllowsType(*type.Definition) &&
               std::ranges::all_of(type.Arguments, [&](const HostType* argument) { return AllowsType(*argument); });

    for (const HostType* each = &type; each; each = each->Outer)
        if (deniedTypes_.contains(each->Name) || redirectTargets_.contains(each->Name)) return false;
    for (const HostType* each = &type; each; each = each->Outer)
        if (allowedTypes_.contains(each->Name) || RuleFor(*each)) return true;
    if (NamespaceMatches(type.Namespace, policy_.DeniedNamespaces)) return false;
    if (NamespaceMatches(type.Namespace, policy_.AllowedNamespaces)) return true;
    return !type.Namespace.empty() && type.IsPublic && std::ranges::count(policy_.AllowedAssemblies, type.Module);
}

bool ApiPolicyMatcher::AllowsMember(const HostMember& member, bool write) const {
    write |= member.Kind == MemberKind::Event;
    return (write ? writes_ : reads_).GetOrAdd(&member, [&] { return JudgeMember(member, write); });
}

bool ApiPolicyMatcher::JudgeMember(const HostMember& member, bool write) const {
    const HostType& owner = *member.Owner;
    if (!std::ranges::all_of(member.TypeArguments, [&](const HostType* argument) { return AllowsType(*argument); }))
        return false;
    if (redirectTargets_.contains(owner.Name)) return true;
    if (!AllowsType(owner) || FindRedirect(owner, member.Name, false)) return false;
    const CompiledMemberRule* const rule = RuleFor(owner);
    if (!rule || IsRuntimeType(owner)) return true;
    if (rule->denied.contains(member.Name)) return false;
    if (rule->IsOpen() || rule->allowed.contains(member.Name)) return true;
    return !write && (rule->readOnly.contains(member.Name) || rule->pure.contains(member.Name));
}

bool ApiPolicyMatcher::IsPure(const HostMember& member) const {
    const CompiledMemberRule* const rule = RuleFor(*member.Owner);
    return rule && member.Kind != MemberKind::Event && rule->pure.contains(member.Name) && AllowsMember(member, false);
}

const ApiPolicyMatcher::CompiledMemberRule* ApiPolicyMatcher::RuleFor(const HostType& type) const {
    const auto found = rules_.find(ListedName(type));
    return found == rules_.end() ? nullptr : &found->second;
}

std::optional<const HostType*> ApiPolicyMatcher::FindRedirect(const HostType& type, std::string_view name,
                                                              bool includeBaseTypes) const {
    for (const HostType* each = &type; each; each = includeBaseTypes ? each->Base() : nullptr)
        for (const ScriptRedirect& redirect : policy_.Redirects)
            if (redirect.Type == ListedName(*each) && Covers(redirect, name)) return FindHostType(redirect.Target);
    return std::nullopt;
}

const HostType* ApiPolicyMatcher::InheritedRedirectTarget(std::string_view name) const {
    for (const ScriptRedirect& redirect : policy_.Redirects) {
        const HostType* const target =
            redirect.Inherited && Covers(redirect, name) ? FindHostType(redirect.Target) : nullptr;
        if (target && !HostMemberCache::GetMethods(*target, name, HostMemberCache::DeclaredStatic).empty()) return target;
    }
    return nullptr;
}

const std::string* ApiPolicyMatcher::NoteFor(std::string_view name) const {
    while (!name.empty()) {
        if (const auto found = policy_.Notes.find(std::string(name)); found != policy_.Notes.end()) return &found->second;
        name = name.substr(0, name.contains('.') ? name.rfind('.') : 0);
    }
    return nullptr;
}

}  // namespace VYRGames::Scripting
