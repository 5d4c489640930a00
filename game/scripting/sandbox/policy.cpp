#include "game/scripting/sandbox/policy.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>

#include "engine/types/codec.h"
#include "game/scripting/sandbox/policy_matcher.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;
using namespace scripting;

constexpr std::pair<const char*, NameList ScriptApiPolicy::*> kPolicyLists[] = {
    {"allowedAssemblies", &ScriptApiPolicy::allowedAssemblies},
    {"allowedNamespaces", &ScriptApiPolicy::allowedNamespaces},
    {"allowedTypes", &ScriptApiPolicy::allowedTypes},
    {"deniedNamespaces", &ScriptApiPolicy::deniedNamespaces},
    {"deniedTypes", &ScriptApiPolicy::deniedTypes}};
constexpr std::pair<const char*, NameList ScriptMemberRule::*> kRuleLists[] = {{"allow", &ScriptMemberRule::allow},
                                                                               {"readOnly", &ScriptMemberRule::readOnly},
                                                                               {"deny", &ScriptMemberRule::deny},
                                                                               {"pure", &ScriptMemberRule::pure}};

Json Canonical(const NameList& names) {
    std::set<std::string> sorted(names.begin(), names.end());
    sorted.erase("");
    return sorted;
}

// A member of the object, or null unless it is there, and of that kind.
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

bool ScriptRedirect::Covers(std::string_view name) const {
    return !type.empty() && !target.empty() &&
           (std::ranges::count(members, name) || std::ranges::all_of(members, &std::string::empty));
}

ScriptApiPolicy ScriptApiPolicy::Clone() const {
    ScriptApiPolicy copy = *this;
    copy.matcher_ = nullptr;
    return copy;
}

std::string ScriptApiPolicy::ToJson() const {
    Json root;
    for (const auto& [key, list] : kPolicyLists) root[key] = Canonical(this->*list);

    std::vector<ScriptMemberRule> rules = members;
    std::ranges::sort(rules, {}, &ScriptMemberRule::type);
    root["members"] = Json::array();
    for (const ScriptMemberRule& rule : rules) {
        if (rule.type.empty()) continue;
        Json& written = root["members"].emplace_back(Json{{"type", rule.type}});
        for (const auto& [key, list] : kRuleLists) written[key] = Canonical(rule.*list);
    }

    root["notes"] = notes;
    root["notes"].erase("");

    std::vector<ScriptRedirect> redirects = this->redirects;
    std::ranges::sort(redirects, {}, [](const ScriptRedirect& each) { return each.type + "|" + each.target; });
    root["redirects"] = Json::array();
    for (const ScriptRedirect& each : redirects)
        if (!each.type.empty() && !each.target.empty())
            root["redirects"].push_back({{"type", each.type},
                                         {"target", each.target},
                                         {"members", Canonical(each.members)},
                                         {"inherited", each.inherited}});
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
        ScriptMemberRule& rule = policy.members.emplace_back(TextIn(item, "type"));
        for (const auto& [key, list] : kRuleLists) rule.*list = NamesIn(item, key);
    }
    for (const Json& item : Part(root, "redirects", Json::value_t::array))
        if (item.is_object())
            policy.redirects.push_back({TextIn(item, "type"), TextIn(item, "target"), NamesIn(item, "members"),
                                        Part(item, "inherited", Json::value_t::boolean) == true});
    for (const auto& [name, note] : Part(root, "notes", Json::value_t::object).items())
        if (note.is_string()) policy.notes[name] = note.get<std::string>();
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
        if (each->source && each->isStatic && each->isPublic) targets.push_back(each->source);
    return targets;
}

bool ScriptNamespaceDenylist::IsDenied(std::string_view ns, std::span<const std::string> prefixes) {
    return std::ranges::any_of(prefixes, [&](const std::string& prefix) {
        return !prefix.empty() && ns.starts_with(prefix) && (ns.size() == prefix.size() || ns[prefix.size()] == '.');
    });
}

}  // namespace game
