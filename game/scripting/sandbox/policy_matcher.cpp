#include "game/scripting/sandbox/policy_matcher.h"

#include <algorithm>
#include <ranges>

#include "engine/assets/hash.h"
#include "game/scripting/binding/member_diagnostics.h"
#include "game/scripting/vm/host_member_cache.h"

namespace game {

using namespace scripting;

namespace {

std::map<std::string, const ApiPolicyMatcher*>& Shared() {
    static auto* const byText = new std::map<std::string, const ApiPolicyMatcher*>;
    return *byText;
}

const std::string& ListedName(const HostType& type) { return (type.definition ? *type.definition : type).name; }

bool NamespaceMatches(std::string_view ns, const NameList& patterns) {
    return std::ranges::any_of(patterns, [&](const std::string& pattern) {
        if (pattern.ends_with(".*")) return ns.starts_with(std::string_view(pattern).substr(0, pattern.size() - 1));
        return ScriptNamespaceDenylist::IsDenied(ns, {&pattern, 1});
    });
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
    : policyHash(std::move(hash)),
      id(id),
      policy_(policy),
      allowedTypes_(policy.allowedTypes.begin(), policy.allowedTypes.end()),
      deniedTypes_(policy.deniedTypes.begin(), policy.deniedTypes.end()) {
    const auto add = [](NameSet& set, const NameList& names) {
        set.insert(names.begin(), names.end());
        set.erase("");  // the JSON text by which matchers are shared leaves out empty names, too
    };
    for (const ScriptMemberRule& given : policy.members) {
        CompiledMemberRule& rule = rules_[given.type];
        add(rule.allowed, given.allow);
        add(rule.readOnly, given.readOnly);
        add(rule.denied, given.deny);
        add(rule.pure, given.pure);
    }
    for (const ScriptRedirect& redirect : policy.redirects)
        if (!redirect.type.empty()) redirectTargets_.insert(redirect.target);
}

bool ApiPolicyMatcher::IsRuntimeType(const HostType& type) {
    return type.library && type.nameSpace == "VYRGames.Scripting.VirtualMachine";
}

bool ApiPolicyMatcher::AllowsType(const HostType& type) const {
    return types_.GetOrAdd(&type, [&] { return JudgeType(type); });
}

bool ApiPolicyMatcher::JudgeType(const HostType& type) const {
    if (type.kind == TypeKind::Parameter || IsRuntimeType(type)) return true;
    if (type.kind == TypeKind::Array && type.definition) return AllowsType(*type.Element());
    if (type.definition)
        return AllowsType(*type.definition) &&
               std::ranges::all_of(type.arguments, [&](const HostType* argument) { return AllowsType(*argument); });

    for (const HostType* each = &type; each; each = each->outer)
        if (deniedTypes_.contains(each->name) || redirectTargets_.contains(each->name)) return false;
    for (const HostType* each = &type; each; each = each->outer)
        if (allowedTypes_.contains(each->name) || RuleFor(*each)) return true;
    if (NamespaceMatches(type.nameSpace, policy_.deniedNamespaces)) return false;
    if (NamespaceMatches(type.nameSpace, policy_.allowedNamespaces)) return true;
    return !type.nameSpace.empty() && type.isPublic && std::ranges::count(policy_.allowedAssemblies, type.module);
}

bool ApiPolicyMatcher::AllowsMember(const HostMember& member, bool write) const {
    write |= member.kind == MemberKind::Event;
    return (write ? writes_ : reads_).GetOrAdd(&member, [&] { return JudgeMember(member, write); });
}

bool ApiPolicyMatcher::JudgeMember(const HostMember& member, bool write) const {
    const HostType& owner = *member.owner;
    if (!std::ranges::all_of(member.typeArguments, [&](const HostType* argument) { return AllowsType(*argument); }))
        return false;
    if (redirectTargets_.contains(owner.name)) return true;
    if (!AllowsType(owner) || FindRedirect(owner, member.name, false)) return false;
    const CompiledMemberRule* const rule = RuleFor(owner);
    if (!rule || IsRuntimeType(owner)) return true;
    if (rule->denied.contains(member.name)) return false;
    if (rule->IsOpen() || rule->allowed.contains(member.name)) return true;
    return !write && (rule->readOnly.contains(member.name) || rule->pure.contains(member.name));
}

bool ApiPolicyMatcher::IsPure(const HostMember& member) const {
    const CompiledMemberRule* const rule = RuleFor(*member.owner);
    return rule && member.kind != MemberKind::Event && rule->pure.contains(member.name) && AllowsMember(member, false);
}

const ApiPolicyMatcher::CompiledMemberRule* ApiPolicyMatcher::RuleFor(const HostType& type) const {
    const auto found = rules_.find(ListedName(type));
    return found == rules_.end() ? nullptr : &found->second;
}

std::optional<const HostType*> ApiPolicyMatcher::FindRedirect(const HostType& type, std::string_view name,
                                                              bool includeBaseTypes) const {
    for (const HostType* each = &type; each; each = includeBaseTypes ? each->Base() : nullptr)
        for (const ScriptRedirect& redirect : policy_.redirects)
            if (redirect.type == ListedName(*each) && redirect.Covers(name)) return FindHostType(redirect.target);
    return std::nullopt;
}

const HostType* ApiPolicyMatcher::InheritedRedirectTarget(std::string_view name) const {
    for (const ScriptRedirect& redirect : policy_.redirects) {
        const HostType* const target = redirect.inherited && redirect.Covers(name) ? FindHostType(redirect.target) : nullptr;
        if (target && !HostMemberCache::GetMethods(*target, name, HostMemberCache::DeclaredStatic).empty()) return target;
    }
    return nullptr;
}

const std::string* ApiPolicyMatcher::NoteFor(std::string_view name) const {
    while (!name.empty()) {
        if (const auto found = policy_.notes.find(std::string(name)); found != policy_.notes.end()) return &found->second;
        name = name.substr(0, name.contains('.') ? name.rfind('.') : 0);
    }
    return nullptr;
}

bool IsCalledOnType(const HostMember& serving) {
    static const HostType* const object = FindHostType("Engine.Object");
    return serving.parameters.empty() || !object || !serving.parameters[0].type->Is(*object);
}

std::string OfferedMembers(const ApiPolicyMatcher* policy, const HostType& type, std::string_view name, bool isStatic) {
    constexpr std::size_t kMostListed = 12, kFarthest = 20;
    std::set<std::pair<std::size_t, std::string>> offered;
    TypeList types = type.Ancestors();
    types.push_back(&type);
    for (const HostType* each : types)
        for (const HostMember& member : each->Members())
            if (member.isStatic == isStatic && member.isPublic && member.kind <= MemberKind::Method &&
                !member.name.starts_with("op_") && (!policy || policy->AllowsMember(member, false)))
                offered.emplace(BoundedEditDistance(name, member.name, kFarthest), member.name);
    std::string list;
    for (const auto& [distance, other] : offered | std::views::take(kMostListed)) list += (list.empty() ? "" : ", ") + other;
    return list.empty() ? "" : ". It has: " + list + (offered.size() > kMostListed ? " ..." : "");
}

}  // namespace game
