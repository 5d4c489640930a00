#include "game/scripting/vm/overloads.h"

#include <algorithm>
#include <climits>

#include "game/scripting/sandbox/guard.h"
#include "game/scripting/sandbox/policy_matcher.h"
#include "game/scripting/vm/host_member_cache.h"
#include "game/scripting/vm/lambdas.h"

namespace game::scripting {
namespace {

using Cache = HostMemberCache;

int Score(const StackSlot& value, const HostType& wanted) {
    if (const auto* lambda = value.As<LambdaValue>()) return ScoreLambdaForType(*lambda, wanted);
    const HostType& given = TypeOf(value);
    if (&given == &wanted) return 100;
    if (wanted.kind == TypeKind::Object) return 45;
    if (value.IsNull()) return wanted.TakesNull() ? 20 : 0;
    if (given.Is(wanted)) return 60;
    if (value.As<ListCell>() && given.arguments == wanted.arguments) return 55;  // a list fits an array of the same items
    return std::max(1, Cache::NumericConversionScore(given, wanted)) + Cache::TruncationPenalty(given, wanted);
}

// Empty: the target does not take it.
std::optional<int> RedirectScore(const StackSlot& value, const HostType& wanted) {
    const HostType& given = TypeOf(value);
    if (value.IsNull()) return wanted.TakesNull() ? std::optional(0) : std::nullopt;
    if (given.Is(wanted)) return &given == &wanted ? 100 : wanted.kind == TypeKind::Object ? 30 : 40;
    if (const int score = Cache::NumericConversionScore(given, wanted); score >= 0)
        return score / 2 + Cache::TruncationPenalty(given, wanted);
    return value.As<LambdaValue>() && wanted.kind == TypeKind::Delegate ? std::optional(20) : std::nullopt;
}

bool Takes(const HostMember& method, std::size_t count) {
    return method.parameters.size() == count || method.AcceptsOmittedTail(count);
}

const HostMember* WithTypeArguments(const HostMember& method, const TypeList* types) {
    return types ? method.Close(*types) : method.IsGenericDefinition() ? nullptr : &method;
}

std::vector<std::string>& DeniedExtensionPrefixes() {
    static auto* const prefixes = new std::vector(ScriptNamespaceDenylist::DefaultPrefixes());
    return *prefixes;
}

const MemberList& ExtensionMethods() {
    static const MemberList* const all = [] {
        auto* const found = new MemberList;
        for (const engine::TypeRecord* record : engine::Types::All())
            for (const engine::Member& member : record->Members())
                if (member.IsExtension() && member.IsPublic() && !member.Parameters().empty())
                    found->push_back(HostMemberOf(member));
        return found;
    }();
    return *all;
}

// Finds the type arguments by comparing the first parameter with the receiver's type or a base of it. Those that this leaves
// open become `object`.
TypeList InferExtensionTypeArguments(const HostMember& method, const HostType& receiver) {
    const HostType& first = *method.parameters[0].type;
    const auto above = std::ranges::find(receiver.Ancestors(), first.definition, &HostType::definition);
    const HostType* const match = receiver.definition == first.definition ? &receiver
                                  : above == receiver.Ancestors().end()   ? nullptr
                                                                          : *above;
    if (!first.definition || !match) return {};
    TypeList types(method.genericNames.size(), Builtin().object);
    for (std::size_t i = 0; i < first.arguments.size(); i++)
        if (const HostType& open = *first.arguments[i]; open.kind == TypeKind::Parameter && open.arity < types.size())
            types[open.arity] = match->arguments[i];
    return types;
}

}  // namespace

const HostMember* FindHostMethod(const HostType& type, std::string_view name, Arguments arguments, Look look) {
    const HostMember* best = nullptr;
    int bestScore = INT_MIN;
    for (const HostMember* method : Cache::GetMethods(type, name, look)) {
        if (method->IsGenericDefinition() || !Takes(*method, arguments.size())) continue;
        int score = int(arguments.size()) - int(method->parameters.size());
        for (std::size_t i = 0; i < arguments.size(); i++) score += Score(arguments[i], *method->parameters[i].type);
        if (score > bestScore) best = method, bestScore = score;
    }
    return best;
}

const HostMember* FindGenericInstanceMethod(const HostType& type, std::string_view name, const TypeList& types,
                                            Arguments arguments) {
    const HostMember* fallback = nullptr;
    for (const HostMember* method : Cache::GetMethods(type, name, Cache::PublicInstance)) {
        const HostMember* const closed = Takes(*method, arguments.size()) ? method->Close(types) : nullptr;
        if (closed && closed->parameters.size() == arguments.size()) return closed;
        if (!fallback) fallback = closed;
    }
    return fallback;
}

std::optional<const HostMember*> ResolveRedirectedCall(const HostType& receiver, std::string_view name,
                                                       const TypeList* types, Arguments arguments) {
    const ApiPolicyMatcher* const policy = MethodInvocationGuard::CurrentPolicy();
    const std::optional<const HostType*> target = policy ? policy->FindRedirect(receiver, name, true) : std::nullopt;
    if (!target) return std::nullopt;
    if (!*target) return nullptr;

    const HostMember* best = nullptr;
    int bestScore = INT_MIN;
    for (const HostMember* declared : Cache::GetMethods(**target, name, Cache::DeclaredStatic)) {
        const HostMember* const method = WithTypeArguments(*declared, types);
        if (!method || method->parameters.size() != arguments.size() + 1 || !receiver.Is(*method->parameters[0].type))
            continue;
        std::optional<int> sum = method->parameters[0].type == &receiver;
        for (std::size_t i = 0; sum && i < arguments.size(); i++)
            sum =
                RedirectScore(arguments[i], *method->parameters[i + 1].type).transform([&](int one) { return *sum + one; });
        if (sum && *sum > bestScore) best = method, bestScore = *sum;
    }
    return best;
}

bool IsExtension(std::string_view name) {
    return std::ranges::any_of(ExtensionMethods(), [&](const HostMember* method) { return method->name == name; });
}

// One that the guard would refuse is chosen last, so that the refusal can say why.
const HostMember* FindExtensionMethod(const HostType& receiver, std::string_view name, std::size_t count,
                                      const TypeList* types) {
    const HostMember *inexact = nullptr, *blocked = nullptr;
    for (const HostMember* method : ExtensionMethods()) {
        if (method->name != name || (types && !method->IsGenericDefinition()) || !Takes(*method, count + 1) ||
            ScriptNamespaceDenylist::IsDenied(method->owner->nameSpace, DeniedExtensionPrefixes()))
            continue;
        if (method->IsGenericDefinition()) {
            const bool given = types && types->size() == method->genericNames.size();
            method = method->Close(given ? *types : InferExtensionTypeArguments(*method, receiver));
        }
        if (!method || !receiver.Is(*method->parameters[0].type)) continue;
        if (MethodInvocationGuard::IsBlocked(*method)) blocked = blocked ? blocked : method;
        else if (method->parameters.size() == count + 1) return method;
        else if (!inexact) inexact = method;
    }
    return inexact ? inexact : blocked;
}

void DenyExtensionNamespacePrefix(std::string prefix) {
    const ScriptLock lock;
    DeniedExtensionPrefixes().push_back(std::move(prefix));
}

}  // namespace game::scripting
