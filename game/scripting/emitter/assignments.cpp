#include <fmt/format.h>

#include "game/scripting/emitter/body_emitter.h"
#include "game/scripting/vm/host_member_cache.h"

namespace game::scripting {

using enum OpCode;

namespace {

const Expression& WithoutBrackets(const Expression& value) {
    auto* const inner = value.As<ParenthesizedExpression>();
    return inner ? WithoutBrackets(*inner->inner) : value;
}

// Names in error messages what has returned this copy.
std::string WhatGives(const Expression& copy) {
    if (auto* access = copy.As<MemberAccessExpression>()) return "'" + access->memberName + "'";
    if (auto* call = copy.As<InvocationExpression>()) return "what " + WhatGives(*call->target) + " gives";
    if (auto* name = copy.As<IdentifierExpression>()) return "'" + name->name + "'";
    return copy.As<IndexExpression>() ? "an element of a list" : "this value";
}

}  // namespace

void BodyEmitter::EmitAssignment(const AssignmentExpression& assignment, bool keepsValue) {
    const Expression& target = *assignment.target;
    const auto* const name = target.As<IdentifierExpression>();
    if (const std::optional<uint16_t> slot = name ? TryGetLocal(name->name) : std::nullopt)
        return AssignLocal(assignment, *slot, keepsValue);

    if (auto* index = target.As<IndexExpression>()) AssignIndex(assignment, *index);
    else if (auto* access = target.As<MemberAccessExpression>()) AssignMember(assignment, *access);
    else if (const ClassMember member = name ? FindClassMember(name->name, true) : ClassMember(); member.kind)
        AssignClassMember(assignment, member, name->name);
    else
        FailValue(assignment.location,
                  name ? UndefinedNameMessage(name->name) : "Assignment target not supported in MVP (only local variables)");
    if (!keepsValue) Op(Pop);
}

// The value to store. A compound assignment combines it with the old one, unchecked in any context.
template <class F> void BodyEmitter::EmitNewValue(const AssignmentExpression& assignment, F loadOld) {
    constexpr OpCode kByOperator[] = {Nop, Add, Sub, Mul, Div, Rem, BitAnd, BitOr, BitXor, Shl, Shr};
    if (assignment.op == AssignmentOperator::NullCoalescingAssign)
        return FailValue(assignment.location, "Unsupported compound op NullCoalescingAssign");
    const OpCode combine = kByOperator[int(assignment.op)];
    if (combine != Nop) loadOld();
    EmitExpression(*assignment.value);
    if (combine != Nop) Op(combine);
}

void BodyEmitter::AssignLocal(const AssignmentExpression& assignment, uint16_t slot, bool keepsValue) {
    CheckCapturedWrite(*assignment.target->As<IdentifierExpression>(), slot);
    EmitNewValue(assignment, [&] { Op(LoadLocal, slot); });
    const auto [declared, inferred] = locals_[slot];
    if (declared) Op(Cast, Const(declared));
    if (assignment.op == AssignmentOperator::Assign) EmitOwn(declared ? declared : inferred, assignment.value);
    if (keepsValue) Op(Dup);
    Op(StoreLocal, slot);
}

void BodyEmitter::AssignIndex(const AssignmentExpression& assignment, const IndexExpression& index) {
    EmitExpression(*index.target);
    for (const Expression* argument : index.arguments) EmitExpression(*argument);
    const uint8_t count = Count(index.arguments.size());
    EmitNewValue(assignment, [&] { Op(DupN, Count(count + 1u)), Op(IndexGet, NewCache(), count); });
    Op(IndexSet, NewCache(), count);
}

void BodyEmitter::AssignMember(const AssignmentExpression& assignment, const MemberAccessExpression& access) {
    const std::string& name = access.memberName;
    const NameChain chain = TypeNameChainOf(*access.target);
    if (const ScriptType* own = ScriptTypeNamed(chain))
        if (const ClassMember member = FindMemberOf(*own, name, true, false); member.kind)
            return AssignClassMember(assignment, member, name);
    if (const HostType* type = resolver_.ResolveType(chain)) return AssignHostStatic(assignment, *type, name);
    if (const HostType* type = PolicyHidesMembers(*access.target, name, true))
        return FailValue(assignment.location, fmt::format("No settable field or property '{}' on {}.{}", name, type->name,
                                                          MemberNoteSuffix(*type, name)));
    WarnOfSlip(*access.target, name, assignment.location);
    if (TryAssignPartOfCopy(assignment, access)) return;
    EmitExpression(*access.target);
    AssignMemberOfTop(assignment, name);
}

// Only variables give access to their own structure. In way[i].y = 3, way[i] is a copy, which is changed and then put back
// into the array.
bool BodyEmitter::TryAssignPartOfCopy(const AssignmentExpression& assignment, const MemberAccessExpression& access) {
    const Expression& whole = WithoutBrackets(*access.target);
    const HostType* const type = StaticTypeOf(whole);
    if (!type || type->kind != TypeKind::Struct || IsVariable(whole)) return false;
    if (!IsStored(whole)) {
        FailValue(assignment.location,
                  fmt::format("Cannot change '{}' of {}: that is a copy (the change would be lost). Keep it in a variable, "
                              "change that, and store it again.",
                              access.memberName, WhatGives(whole)));
        return true;
    }
    const Builder make{unit_.arena, assignment.location};
    const Expression* const place = EvaluateOnce(whole);
    EmitExpression(*place);
    const Expression* const copy = StoreInHiddenLocal("__part_", assignment.location);
    EmitAssignment(*make.Make<AssignmentExpression>(assignment.op, make.Member(copy, access.memberName), assignment.value));
    EmitAssignment(*make.Make<AssignmentExpression>(AssignmentOperator::Assign, place, copy), false);
    return true;
}

bool BodyEmitter::IsVariable(const Expression& value) {
    auto* const access = value.As<MemberAccessExpression>();
    return value.As<IdentifierExpression>() || (access && access->target->As<ThisExpression>());
}

// Whether this value lies in an array, or in a field of one of the engine's objects.
bool BodyEmitter::IsStored(const Expression& value) {
    if (auto* index = value.As<IndexExpression>()) {
        const HostType* const list = StaticTypeOf(*index->target);
        return list && list->kind == TypeKind::Array;
    }
    auto* const access = value.As<MemberAccessExpression>();
    if (!access) return false;
    const HostType* const named = resolver_.ResolveType(TypeNameChainOf(*access->target));
    const HostType* const owner = named ? named : StaticTypeOf(*access->target);
    const HostMember* const member =
        owner ? HostMemberCache::GetMember(*owner, access->memberName,
                                           named ? HostMemberCache::PublicStatic : HostMemberCache::PublicInstance)
              : nullptr;
    return member && member->kind == MemberKind::Field;
}

// Returns an expression for the same place that can be read and then written without calling anything twice.
const Expression* BodyEmitter::EvaluateOnce(const Expression& place) {
    const Builder make{unit_.arena, place.location};
    const auto keep = [&](const Expression& value) {
        const HostType* const type = StaticTypeOf(value);
        EmitExpression(value);
        const Expression* const kept = StoreInHiddenLocal("__place_", place.location);
        kept->resolvedType = type;
        return kept;
    };
    const Expression* same = &place;
    if (auto* index = place.As<IndexExpression>()) {
        auto* const kept = make.Make<IndexExpression>(keep(*index->target), Nodes<Expression>{});
        for (const Expression* argument : index->arguments) kept->arguments.push_back(keep(*argument));
        same = kept;
    } else if (auto* access = place.As<MemberAccessExpression>(); access && IsStored(*access->target)) {
        same = make.Member(EvaluateOnce(*access->target), access->memberName);
    }
    same->resolvedType = StaticTypeOf(place);
    return same;
}

void BodyEmitter::AssignClassMember(const AssignmentExpression& assignment, const ClassMember& member,
                                    const std::string& name) {
    if (member.kind == ClassMember::Instance) {
        EmitInstanceOf(*member.type, assignment.location);
        return AssignMemberOfTop(assignment, name);
    }
    EmitNewValue(assignment, [&] {
        if (FindMemberOf(*member.type, name, false, false).kind) EmitClassMember(member, name, assignment.location);
        else
            FailValue(assignment.location,
                      fmt::format("Compound assignment needs a getter on '{}.{}'", member.type->name, name));
    });
    if (member.kind == ClassMember::StaticField) {
        if (member.field->declaredType) Op(Cast, Const(member.field->declaredType));
        Op(StoreScriptStaticField, Const(member.type), uint16_t(member.field->slot));
    } else {
        Op(Dup);
        Op(CallScriptStatic, Const(member.type), NameOf("set_" + name), NewCache(), Count(1));
        Op(Pop);
    }
}

void BodyEmitter::AssignHostStatic(const AssignmentExpression& assignment, const HostType& type, const std::string& name) {
    const HostMember* const member = FindStaticMember(type, name, true);
    if (!member && FindStaticMember(type, name, false))
        return FailValue(assignment.location, fmt::format("Scripts can't change '{}.{}'", type.shortName, name));
    if (!member) return FailValue(assignment.location, MissingStaticMemberMessage(type, name));
    if (!member->canWrite)
        return FailValue(assignment.location,
                         member->kind == MemberKind::Field
                             ? fmt::format("Cannot assign to read-only static field '{}.{}'", type.shortName, name)
                             : fmt::format("Static property '{}.{}' has no setter", type.shortName, name));
    EmitNewValue(assignment, [&] { Op(LoadStaticMember, Const(member)); });
    Op(StoreStaticMember, Const(member));
}

void BodyEmitter::AssignMemberOfTop(const AssignmentExpression& assignment, const std::string& name) {
    EmitNewValue(assignment, [&] { Op(Dup), Op(LoadMemberDynamic, NameOf(name), NewCache()); });
    Op(StoreMemberDynamic, NameOf(name), NewCache());
}

// On anything but a local, ++ is compiled as += 1, and x++ takes the 1 off the result again.
void BodyEmitter::EmitIncrement(const UnaryExpression& step, bool keepsValue) {
    const bool up = step.op == UnaryOperator::PreIncrement || step.op == UnaryOperator::PostIncrement;
    const bool givesOld = keepsValue && step.op >= UnaryOperator::PostIncrement;
    const auto* const name = step.operand->As<IdentifierExpression>();
    if (const std::optional<uint16_t> slot = name ? TryGetLocal(name->name) : std::nullopt) {
        CheckCapturedWrite(*name, *slot);
        Op(LoadLocal, *slot);
        if (givesOld) Op(Dup);
        Op(up ? Inc : Dec);
        if (locals_[*slot].declared == Builtin().character) Op(Cast, Const(Builtin().character));
        if (keepsValue && !givesOld) Op(Dup);
        Op(StoreLocal, *slot);
    } else if (name ? FindClassMember(name->name, true).kind != ClassMember::None
                    : step.operand->As<MemberAccessExpression>() || step.operand->As<IndexExpression>()) {
        const Builder make{unit_.arena, step.location};
        const AssignmentOperator op = up ? AssignmentOperator::AddAssign : AssignmentOperator::SubtractAssign;
        EmitAssignment(*make.Make<AssignmentExpression>(op, step.operand, make.Integer(1)), keepsValue);
        if (givesOld) Op(PushI64, int64_t(1)), Op(up ? Sub : Add);
    } else {
        FailValue(step.location, name ? UndefinedNameMessage(name->name)
                                      : "Increment/decrement supports local variables, member access, and indexers");
    }
}

}  // namespace game::scripting
