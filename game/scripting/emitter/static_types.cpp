#include <fmt/format.h>

#include <algorithm>
#include <climits>
#include <set>

#include "game/scripting/binding/member_diagnostics.h"
#include "game/scripting/binding/semantic_analyzer.h"
#include "game/scripting/emitter/body_emitter.h"
#include "game/scripting/sandbox/policy_matcher.h"
#include "game/scripting/vm/host_member_cache.h"
#include "game/scripting/vm/overloads.h"

namespace game::scripting {
namespace {

using Cache = HostMemberCache;

constexpr std::size_t kLongestTypeName = 16;  // the most parts of a type's name

const HostType* UsefulStaticType(const HostType* type) {
    return !type || type->kind == TypeKind::Void || type->kind == TypeKind::Object || type->IsOpen() ? nullptr : type;
}

// The type that all of them give, or null if they differ.
const HostType* CommonTypeOf(const MemberList& members) {
    const bool agree = std::ranges::all_of(members, [&](const HostMember* each) { return each->type == members[0]->type; });
    return members.empty() || !agree ? nullptr : UsefulStaticType(members[0]->type);
}

const HostType* ArgumentStaticType(const Expression& argument) {
    if (argument.resolvedType) return UsefulStaticType(argument.resolvedType);
    if (auto* literal = argument.As<LiteralExpression>()) return TypeOfLiteral(*literal);
    if (auto* inner = argument.As<ParenthesizedExpression>()) return ArgumentStaticType(*inner->inner);
    if (auto* reference = argument.As<RefArgumentExpression>()) return ArgumentStaticType(*reference->inner);
    const auto* const sign = argument.As<UnaryExpression>();
    return sign && sign->op <= UnaryOperator::Negate ? ArgumentStaticType(*sign->operand) : nullptr;
}

int ScoreUnknown(const HostType& wanted) {
    switch (wanted.kind) {
        case TypeKind::Object: return 12;
        case TypeKind::Int64:
        case TypeKind::Double: return 10;
        case TypeKind::String:
        case TypeKind::Bool: return 8;
        case TypeKind::Int32:
        case TypeKind::Single: return 4;
        default: return wanted.IsPrimitive();
    }
}

int Score(const HostType* given, const HostType& wanted) {
    if (!given) return ScoreUnknown(wanted);
    if (given->Is(wanted)) return given == &wanted ? 100 : wanted.kind == TypeKind::Object ? 30 : 40;
    if (const int score = Cache::NumericConversionScore(*given, wanted); score >= 0)
        return score / 2 + Cache::TruncationPenalty(*given, wanted);
    return (given->kind == TypeKind::String) != (wanted.kind == TypeKind::String) ? -50 : -20;
}

bool Takes(const HostMember& method, const Nodes<Expression>& arguments) {
    if (method.parameters.size() != arguments.size() && !method.AcceptsOmittedTail(arguments.size())) return false;
    for (std::size_t i = 0; i < arguments.size(); i++)
        if (method.parameters[i].isByRef != (arguments[i]->tag == NodeKind::RefArgumentExpression)) return false;
    return true;
}

}  // namespace

const HostMember* ChooseMethod(const MemberList& candidates, const Nodes<Expression>& arguments,
                               const TypeList& typeArguments) {
    const HostMember* best = nullptr;
    int bestScore = INT_MIN;
    for (const HostMember* method : candidates) {
        if (!Takes(*method, arguments) || method->genericNames.size() != typeArguments.size()) continue;
        if (!typeArguments.empty() && !(method = method->Close(typeArguments))) continue;
        int score = int(arguments.size()) - int(method->parameters.size());
        for (std::size_t i = 0; i < arguments.size(); i++)
            score += Score(ArgumentStaticType(*arguments[i]), *method->parameters[i].type);
        if (score > bestScore) best = method, bestScore = score;
    }
    return best;
}

bool NeedsRunTimeOverloadChoice(const MemberList& candidates, const Nodes<Expression>& arguments) {
    const auto takes = [&](const HostMember* method) { return !method->IsGenericDefinition() && Takes(*method, arguments); };
    return std::ranges::count_if(candidates, takes) > 1 &&
           !std::ranges::all_of(arguments, [](const Expression* argument) { return ArgumentStaticType(*argument); });
}

BodyEmitter::NameChain BodyEmitter::TypeNameChainOf(const Expression& value) {
    std::vector<const std::string*> members;
    const Expression* first = &value;
    for (const MemberAccessExpression* access; (access = first->As<MemberAccessExpression>()); first = access->target) {
        if (access->isNullConditional || members.size() == kLongestTypeName) return {};
        members.push_back(&access->memberName);
    }
    const auto* const name = first->As<IdentifierExpression>();
    if (!name || NameIsValue(name->name)) return {};
    NameChain chain{name->name};
    for (; !members.empty(); members.pop_back()) chain.push_back(*members.back());
    return chain;
}

// A variable does not hide its own type if both have the same name: with a Colour named Colour, Colour.white is the type's.
bool BodyEmitter::NameIsValue(const std::string& name) {
    if (!IsLocal(name) && !FindClassMember(name, false).kind) return false;
    const HostType* const type = TypeOfName(name);
    return !type || type != resolver_.ResolveType({&name, 1});
}

const ScriptType* BodyEmitter::ScriptTypeNamed(const NameChain& chain) const {
    return chain.size() == 1 ? resolver_.ResolveScriptType(chain[0]) : nullptr;
}

const HostType* BodyEmitter::StaticTypeOf(const Expression& value) {
    if (const HostType* known = UsefulStaticType(value.resolvedType)) return known;
    if (value.As<TypeofExpression>()) return Builtin().type;
    if (auto* inner = value.As<ParenthesizedExpression>()) return StaticTypeOf(*inner->inner);
    if (auto* cast = value.As<CastExpression>()) return UsefulStaticType(resolver_.ResolveTypeRef(cast->targetType));
    if (auto* name = value.As<IdentifierExpression>()) return UsefulStaticType(TypeOfName(name->name));
    if (auto* array = value.As<ArrayCreationExpression>()) {
        const HostType* const element = resolver_.ResolveTypeRef(array->elementType);
        return element ? &ArrayOf(*element) : nullptr;
    }
    if (auto* access = value.As<MemberAccessExpression>()) return TypeOfMember(*access, nullptr);
    if (auto* call = value.As<InvocationExpression>();
        call && call->typeArguments.empty() && call->target->As<MemberAccessExpression>())
        return TypeOfMember(*call->target->As<MemberAccessExpression>(), call);

    const auto* const index = value.As<IndexExpression>();
    const HostType* const indexed = index ? StaticTypeOf(*index->target) : nullptr;
    if (!indexed) return nullptr;
    if (indexed->kind == TypeKind::Array) return UsefulStaticType(indexed->Element());
    return CommonTypeOf(Cache::GetIndexers(*indexed, index->arguments.size()));
}

const HostType* BodyEmitter::TypeOfName(const std::string& name) const {
    if (const std::optional<uint16_t> slot = scope_->TryGetSlot(name))
        return locals_[*slot].declared ? locals_[*slot].declared : locals_[*slot].inferred;
    const ScriptField* const field = IsLocal(name) ? nullptr : FindClassMember(name, false).field;
    return field ? field->declaredType : nullptr;
}

const HostType* BodyEmitter::TypeOfMember(const MemberAccessExpression& access, const InvocationExpression* call) {
    const std::string& name = access.memberName;
    if (access.target->As<ThisExpression>()) {
        const ScriptField* const field = WrittenIn() && !call ? WrittenIn()->FindFieldRecursive(name) : nullptr;
        return field ? UsefulStaticType(field->declaredType) : nullptr;
    }
    const HostType* const named = resolver_.ResolveType(TypeNameChainOf(*access.target));
    const HostType* const owner = named ? named : StaticTypeOf(*access.target);
    if (!owner || TryGetRedirect(owner, name)) return nullptr;
    const Look look = named ? Cache::PublicStatic : Cache::PublicInstance;
    if (!call) {
        const HostMember* const member = Cache::GetMember(*owner, name, look);
        return member ? UsefulStaticType(member->type) : nullptr;
    }
    MemberList methods = Cache::GetMethods(*owner, name, look);
    std::erase_if(methods, [&](const HostMember* method) { return !Takes(*method, call->arguments); });
    return CommonTypeOf(methods);
}

const HostMember* BodyEmitter::FindStaticMember(const HostType& type, const std::string& name, bool write) const {
    const HostType* const serving = TryGetRedirect(&type, name).value_or(&type);
    return serving ? FilterByPolicy(Cache::GetMember(*serving, name, Cache::AllStatic), write) : nullptr;
}

const HostMember* BodyEmitter::FilterByPolicy(const HostMember* member, bool write) const {
    return member && resolver_.policy && !resolver_.policy->AllowsMember(*member, write) ? nullptr : member;
}

const HostType* BodyEmitter::PolicyHidesMembers(const Expression& receiver, const std::string& name, bool write) {
    const HostType* const type = resolver_.policy ? StaticTypeOf(receiver) : nullptr;
    if (!type) return nullptr;
    bool any = false;
    for (const HostMember* member : type->Named(name)) {
        if (member->kind > (write ? MemberKind::Property : MemberKind::Method) ||
            !member->IsSeen(Cache::PublicInstance, *type))
            continue;
        if (FilterByPolicy(member, write)) return nullptr;
        any = true;
    }
    return any ? type : nullptr;
}

// Warns of a member that the known type doesn't have, since the script would only fail when it gets there. It is no error,
// because the object may be of a derived class that has the member.
void BodyEmitter::WarnOfSlip(const Expression& receiver, const std::string& name, const SourceLocation& at,
                             const InvocationExpression* call) {
    static const std::set<const engine::TypeRecord*> derivedFrom = [] {
        std::set<const engine::TypeRecord*> bases;
        for (const engine::TypeRecord* each : engine::Types::All()) bases.insert(each->Base());
        return bases;
    }();
    const HostType* const type = resolver_.policy ? StaticTypeOf(receiver) : nullptr;
    if (!type || type->kind == TypeKind::Interface || (type->record && derivedFrom.contains(type->record))) return;
    const auto serves = [&](const HostMember* member) {
        if (!call) return true;
        if (!member->IsSeen(Cache::PublicInstance, *type)) return false;
        const bool takesMore = !member->parameters.empty() && member->parameters.back().isRest;
        return member->kind != MemberKind::Method || takesMore || Takes(*member, call->arguments);
    };
    const auto named = type->Named(name);
    if (std::ranges::any_of(named, serves) || TryGetRedirect(type, name) || IsExtension(name)) return;
    constexpr int kCost = 100;
    unit_.Spend(kCost);
    unit_.diagnostics.push_back({DiagnosticSeverity::Warning, "VYR0202",
                                 named.empty() ? fmt::format("{} has no '{}'{}", type->shortName, name,
                                                             OfferedMembers(resolver_.policy, *type, name, false))
                                               : MemberDiagnostics::NoInstanceMethod(*type, name, call->arguments.size()),
                                 at});
}

void BodyEmitter::WarnOfCallOnObject(const Expression& receiver, const std::string& name, const SourceLocation& at) {
    const HostType* const type = StaticTypeOf(receiver);
    const HostType* const serving = TryGetRedirect(type, name).value_or(nullptr);
    const MemberList calls = serving ? serving->Named(name) : MemberList();
    if (calls.empty() || !std::ranges::all_of(calls, [](auto* each) { return IsCalledOnType(*each); })) return;
    unit_.diagnostics.push_back({DiagnosticSeverity::Warning, "VYR0202",
                                 fmt::format("'{1}' is not called on an object. Write {0}.{1}(...)", type->shortName, name),
                                 at});
}

std::optional<const HostType*> BodyEmitter::TryGetRedirect(const HostType* type, const std::string& name) const {
    return type && resolver_.policy ? resolver_.policy->FindRedirect(*type, name, true) : std::nullopt;
}

}  // namespace game::scripting
