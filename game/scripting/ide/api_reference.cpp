#include "game/scripting/ide/api_reference.h"

#include "engine/types/marks.h"
#include "game/scripting/ide/language/display.h"
#include "game/scripting/sandbox/policy_matcher.h"
#include "game/scripting/vm/heap.h"

namespace game {
namespace {

using scripting::HostMember;
using scripting::HostType;
using scripting::MemberKind;
using scripting::TypeKind;

// Every type has these, and none is worth a line.
constexpr std::string_view kOfAll[]{"ToString", "Equals", "GetHashCode", "GetType"};

std::string TextOf(const TextMap& texts, const std::string& key) {
    const auto found = texts.find(key);
    return found == texts.end() ? "" : found->second;
}

class Documenter {
public:
    Documenter(const ScriptApiPolicy* policy, const TextMap& descriptions, const TextMap& examples)
        : policy_(policy), descriptions_(descriptions), examples_(examples) {}

    ScriptApiType Describe(const HostType& type) const {
        ScriptApiType api{.name = scripting::FormatTypeName(&type),
                          .fullName = type.name,
                          .kind = std::string(scripting::TypeKeyword(type))};
        const std::string key = scripting::ShortNameOf(type);
        const engine::Doc* doc = type.record ? type.record->Mark<engine::Doc>() : nullptr;
        Fill(api, key, doc);
        std::set<std::string> known;
        const HostType* const other = ServedBy(type);
        for (const bool isStatic : {true, false})
            for (const HostMember* member : scripting::MembersOf(other ? *other : type, isStatic)) {
                if (type.kind == TypeKind::Enum && member->owner != &type) continue;
                std::optional<ScriptApiMember> added = DescribeMember(type, *member, api);
                if (added && known.insert(added->kind + ":" + added->signature).second)
                    api.members.push_back(std::move(*added));
            }
        if (policy_ && !other) AddServedCalls(type, key, api);
        return api;
    }

    // What scripts call without naming an object, as if their class derived from the engine's.
    std::optional<ScriptApiType> DescribeOwnCalls() const {
        ScriptApiType api{.name = "Script", .fullName = "Script", .kind = "class"};
        Fill(api, api.name, nullptr);
        std::set<const HostMember*> seen;
        for (const ScriptRedirect& redirect : policy_->redirects) {
            const HostType* const target = redirect.inherited ? scripting::FindHostType(redirect.target) : nullptr;
            if (!target) continue;
            for (const HostMember* each : scripting::MembersOf(*target, true)) {
                if (each->kind != MemberKind::Method || scripting::IsSpecial(*each)) continue;
                if (!redirect.Covers(each->name) || !seen.insert(each).second) continue;
                ScriptApiMember member{.kind = "method",
                                       .name = each->name,
                                       .signature = scripting::FormatSignature(*each),
                                       .returns = scripting::FormatTypeName(each->type)};
                Fill(member, "Script." + each->name, each->source ? each->source->Mark<engine::Doc>() : nullptr);
                api.members.push_back(std::move(member));
            }
        }
        return api.members.empty() ? std::nullopt : std::optional(std::move(api));
    }

private:
    // Adds the calls of this type that another type serves, as the policy's redirects say.
    void AddServedCalls(const HostType& type, const std::string& key, ScriptApiType& api) const {
        for (const ScriptRedirect& redirect : policy_->redirects) {
            const HostType* const target =
                redirect.type == type.name && !redirect.inherited ? scripting::FindHostType(redirect.target) : nullptr;
            for (const std::string& name : target ? redirect.members : NameList()) {
                const auto calls = target->Named(name);
                if (!type.Named(name).empty() || calls.empty()) continue;
                if (std::ranges::count(api.members, name, &ScriptApiMember::name)) continue;
                scripting::HostMember call = *calls[0];
                const bool isStatic = IsCalledOnType(call);
                if (!isStatic) call.parameters.erase(call.parameters.begin());
                ScriptApiMember member{.kind = "method",
                                       .name = name,
                                       .signature = scripting::FormatSignature(call),
                                       .returns = scripting::FormatTypeName(call.type),
                                       .isStatic = isStatic};
                Fill(member, key + "." + name, call.source ? call.source->Mark<engine::Doc>() : nullptr);
                api.members.push_back(std::move(member));
            }
        }
    }

    // Scripts that name one type may get another, with the members that are safe.
    const HostType* ServedBy(const HostType& type) const {
        if (policy_)
            for (const ScriptRedirect& redirect : policy_->redirects)
                if (redirect.type == type.name && redirect.members.empty()) return scripting::FindHostType(redirect.target);
        return nullptr;
    }

    void Fill(auto& into, const std::string& key, const engine::Doc* doc) const {
        if (into.description.empty()) into.description = TextOf(descriptions_, key);
        if (into.example.empty()) into.example = TextOf(examples_, key);
        if (doc && into.description.empty()) into.description = doc->description;
        if (doc && into.example.empty()) into.example = doc->example;
    }

    std::optional<ScriptApiMember> DescribeMember(const HostType& type, const HostMember& member, ScriptApiType& api) const {
        if (scripting::IsSpecial(member) || member.kind == MemberKind::Event || std::ranges::count(kOfAll, member.name))
            return std::nullopt;
        std::vector<const engine::Member*> targets;
        if (policy_ && member.source && !ServedBy(type)) {
            targets = policy_->RedirectTargetsOf(*member.source);
            if (targets.empty() && !policy_->IsMemberAllowed(*member.source, false)) {
                api.restricted = true;
                return std::nullopt;
            }
        }

        const bool isMethod = member.kind == MemberKind::Method, isValue = type.kind == TypeKind::Enum && !isMethod;
        ScriptApiMember described{.kind = isMethod                              ? "method"
                                          : isValue                             ? "enum"
                                          : member.kind == MemberKind::Property ? "property"
                                                                                : "field",
                                  .name = member.name,
                                  .signature = isMethod ? scripting::FormatSignature(member)
                                                        : member.name + " : " + scripting::FormatTypeName(member.type),
                                  .returns = scripting::FormatTypeName(member.type),
                                  .isStatic = member.isStatic};
        if (!isMethod && !isValue) described.readOnly = !CanWrite(member, targets, api);

        const std::string dot = "." + member.name;
        Fill(described, scripting::ShortNameOf(type) + dot, member.source ? member.source->Mark<engine::Doc>() : nullptr);
        if (!targets.empty() && targets[0])
            Fill(described, std::string(targets[0]->Owner().ShortName()) + dot, targets[0]->Mark<engine::Doc>());
        return described;
    }

    bool CanWrite(const HostMember& member, const std::vector<const engine::Member*>& targets, ScriptApiType& api) const {
        if (!member.canWrite) return false;
        if (!policy_ || !member.source || policy_->IsMemberAllowed(*member.source, true)) return true;
        if (std::ranges::any_of(targets, [](const engine::Member* target) { return target && target->CanWrite(); }))
            return true;
        api.restricted = true;
        return false;
    }

    const ScriptApiPolicy* policy_;
    const TextMap &descriptions_, &examples_;
};

}  // namespace

std::vector<ScriptApiType> ScriptApiReference::Build(const ApiTypes& types, const ScriptApiPolicy* policy,
                                                     const TextMap& descriptions, const TextMap& examples,
                                                     const NameList& deniedNamespacePrefixes) {
    const scripting::ScriptLock hold;
    const Documenter documenter(policy, descriptions, examples);
    std::vector<ScriptApiType> all;
    std::set<const engine::TypeRecord*> seen;
    for (const engine::TypeRecord* type : types) {
        if (!type || !seen.insert(type).second || (policy && !policy->IsTypeAllowed(*type)) ||
            ScriptNamespaceDenylist::IsDenied(type->Namespace(), deniedNamespacePrefixes))
            continue;
        all.push_back(documenter.Describe(scripting::HostTypeOf(*type)));
    }
    if (policy && !types.empty())
        if (auto own = documenter.DescribeOwnCalls()) all.push_back(std::move(*own));
    return all;
}

Json::List ScriptApiReference::ToJson(const std::vector<ScriptApiType>& types) {
    Json::List all;
    for (const ScriptApiType& type : types) {
        Json::List members;
        for (const ScriptApiMember& member : type.members)
            members.push_back(Json::Map{{"kind", member.kind},
                                        {"name", member.name},
                                        {"signature", member.signature},
                                        {"returns", member.returns},
                                        {"static", member.isStatic},
                                        {"readOnly", member.readOnly},
                                        {"description", member.description},
                                        {"example", member.example}});
        all.push_back(Json::Map{{"name", type.name},
                                {"kind", type.kind},
                                {"description", type.description},
                                {"example", type.example},
                                {"members", std::move(members)}});
    }
    return all;
}

}  // namespace game
