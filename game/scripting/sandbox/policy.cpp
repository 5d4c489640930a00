#include "game/scripting/sandbox/policy.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>

#include "engine/types/codec.h"
#include "game/scripting/sandbox/policy_matcher.h"

namespace VYRGames::Scripting {
namespace {

using Json = nlohmann::ordered_json;
using namespace VirtualMachine;

constexpr std::pair<const char*, NameList ScriptApiPolicy::*> kPolicyLists[] = {
    {"allowedAssemblies", &ScriptApiPolicy::AllowedAssemblies},
    {"allowedNamespaces", &ScriptApiPolicy::AllowedNamespaces},
    {"allowedTypes", &ScriptApiPolicy::AllowedTypes},
    {"deniedNamespaces", &ScriptApiPolicy::DeniedNamespaces},
    {"deniedTypes", &ScriptApiPolicy::DeniedTypes}};
constexpr std::pair<const char*, NameList ScriptMemberRule::*> kRuleLists[] = {{"allow", &ScriptMemberRule::Allow},
                                                                               {"readOnly", &ScriptMemberRule::ReadOnly},
                                                                               {"deny", &ScriptMemberRule::Deny},
                                                                               {"pure", &ScriptMemberRule::Pure}};

Json Canonical(const NameList& names) {
    std::set<std::string> sorted(names.begin(), names.end());
    sorted.erase("");
    return sorted;
}

// Null unless it is there, and of that kind.
const Json& Part(const Json& object, const char* key, Json::value_t kind) {
    static const Json none;
    const auto found = object.find(key);
    return found != object.end() && found->type() == kind ? *found : none;
}

std::string TextIn(const Json& object, const char* key) {
    const Json& text = Part(object, key, Json::value_t::string);
    return text.is_null() ? "" : text.get<std::string>();
}

NameList NamesIn(const Json& object, const char* key) {
    NameList names;
    for (const Json& item : Part(object, key, Json::value_t::array))
        if (item.is_string()) names.push_back(item.get<std::string>());
    return names;
}

}  // namespace

ScriptApiPolicy ScriptApiPolicy::Clone() const {
    ScriptApiPolicy copy = *this;
    copy.matcher_ = nullptr;
    return copy;
}

std::string ScriptApiPolicy::ToJson() const {
    Json root;
    for (const auto& [key, list] : kPolicyLists) root[key] = Canonical(this->*list);

    std::vector<ScriptMemberRule> rules = Members;
    std::ranges::sort(rules, {}, &ScriptMemberRule::Type);
    root["members"] = Json::array();
    for (const ScriptMemberRule& rule : rules) {
        if (rule.Type.empty()) continue;
        Json& written = root["members"].emplace_back(Json{{"type", rule.Type}});
        for (const auto& [key, list] : kRuleLists) written[key] = Canonical(rule.*list);
    }

    root["notes"] = Notes;
    root["notes"].erase("");

    std::vector<ScriptRedirect> redirects = Redirects;
    std::ranges::sort(redirects, {}, [](const ScriptRedirect& each) { return each.Type + "|" + each.Target; });
    root["redirects"] = Json::array();
    for (const ScriptRedirect& each : redirects)
        if (!each.Type.empty() && !each.Target.empty())
            root["redirects"].push_back({{"type", each.Type},
                                         {"target", each.Target},
                                         {"members", Canonical(each.Members)},
                                         {"inherited", each.Inherited}});
    return root.dump(-1, ' ', false, Json::error_handler_t::replace);
}

ScriptApiPolicy ScriptApiPolicy::FromJson(std::string_view json) {
    ScriptApiPolicy policy;
    if (json.empty()) return policy;
    const Json root = Json::parse(json, nullptr, false);
    if (root.is_discarded()) throw engine::FormatError("The script API policy is no JSON.");

    for (const auto& [key, list] : kPolicyLists) policy.*list = NamesIn(root, key);
    for (const Json& item : Part(root, "members", Json::value_t::array)) {
        if (!item.is_object()) continue;
        ScriptMemberRule& rule = policy.Members.emplace_back(TextIn(item, "type"));
        for (const auto& [key, list] : kRuleLists) rule.*list = NamesIn(item, key);
    }
    for (const Json& item : Part(root, "redirects", Json::value_t::array))
        if (item.is_object())
            policy.Redirects.push_back({TextIn(item, "type"), TextIn(item, "target"), NamesIn(item, "members"),
                                        Part(item, "inherited", Json::value_t::boolean) == true});
    for (const auto& [name, note] : Part(root, "notes", Json::value_t::object).items())
        if (note.is_string()) policy.Notes[name] = note.get<std::string>();
    return policy;
}

bool ScriptApiPolicy::IsTypeAllowed(const engine::TypeRecord& type) const {
    const ScriptLock lock;
    return ApiPolicyMatcher::For(this)->AllowsType(HostTypeOf(type));
}

bool ScriptApiPolicy::IsMemberAllowed(const engine::Member& member, bool write) const {
    const ScriptLock lock;
    const HostMember* const seen = HostMemberOf(member);
    return seen && ApiPolicyMatcher::For(this)->AllowsMember(*seen, write);
}

bool ScriptApiPolicy::IsMemberPure(const engine::Member& member) const {
    const ScriptLock lock;
    const HostMember* const seen = HostMemberOf(member);
    return seen && ApiPolicyMatcher::For(this)->IsPure(*seen);
}

std::vector<const engine::Member*> ScriptApiPolicy::RedirectTargetsOf(const engine::Member& member) const {
    const ScriptLock lock;
    std::vector<const engine::Member*> targets;
    const HostType* const target =
        ApiPolicyMatcher::For(this)->FindRedirect(HostTypeOf(member.Owner()), member.Name(), false).value_or(nullptr);
    if (!target) return targets;
    for (const HostMember* each : target->Named(member.Name()))
        if (each->Source && each->IsStatic && each->IsPublic) targets.push_back(each->Source);
    return targets;
}

bool ScriptNamespaceDenylist::IsDenied(std::string_view ns, std::span<const std::string> prefixes) {
    return std::ranges::any_of(prefixes, [&](const std::string& prefix) {
        return !prefix.empty() && ns.starts_with(prefix) && (ns.size() == prefix.size() || ns[prefix.size()] == '.');
    });
}

}  // namespace VYRGames::Scripting
