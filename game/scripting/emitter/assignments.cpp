#include "game/scripting/emitter/body_emitter.h"

namespace VYRGames::Scripting::Emit {

using enum OpCode;

void BodyEmitter::EmitAssignment(const AssignmentExpression& assignment, bool keepsValue) {
    const Expression& target = *assignment.Target;
    const auto* const name = target.As<IdentifierExpression>();
    if (const std::optional<uint16_t> slot = name ? TryGetLocal(name->Name) : std::nullopt)
        return AssignLocal(assignment, *slot, keepsValue);

    if (auto* index = target.As<IndexExpression>()) AssignIndex(assignment, *index);
    else if (auto* access = target.As<MemberAccessExpression>()) AssignMember(assignment, *access);
    else if (const ClassMember member = name ? FindClassMember(name->Name, true) : ClassMember(); member.kind)
        AssignClassMember(assignment, member, name->Name);
    else FailValue(assignment.Location, "Assignment target not supported in MVP (only local variables)");
    if (!keepsValue) Op(Pop);
}

// The value to store. A compound assignment combines it with the old one, unchecked in any context.
template <class F> void BodyEmitter::EmitNewValue(const AssignmentExpression& assignment, F loadOld) {
    constexpr OpCode kByOperator[] = {Nop, Add, Sub, Mul, Div, Rem, BitAnd, BitOr, BitXor, Shl, Shr};
    if (assignment.Operator == AssignmentOperator::NullCoalescingAssign)
        return FailValue(assignment.Location, "Unsupported compound op NullCoalescingAssign");
    const OpCode combine = kByOperator[int(assignment.Operator)];
    if (combine != Nop) loadOld();
    EmitExpression(*assignment.Value);
    if (combine != Nop) Op(combine);
}

void BodyEmitter::AssignLocal(const AssignmentExpression& assignment, uint16_t slot, bool keepsValue) {
    CheckCapturedWrite(*assignment.Target->As<IdentifierExpression>(), slot);
    EmitNewValue(assignment, [&] { Op(LoadLocal, slot); });
    if (locals_[slot].declared) Op(Cast, Const(locals_[slot].declared));
    if (keepsValue) Op(Dup);
    Op(StoreLocal, slot);
}

void BodyEmitter::AssignIndex(const AssignmentExpression& assignment, const IndexExpression& index) {
    EmitExpression(*index.Target);
    for (const Expression* argument : index.Arguments) EmitExpression(*argument);
    const uint8_t count = Count(index.Arguments.size());
    EmitNewValue(assignment, [&] { Op(DupN, Count(count + 1u)), Op(IndexGet, NewCache(), count); });
    Op(IndexSet, NewCache(), count);
}

void BodyEmitter::AssignMember(const AssignmentExpression& assignment, const MemberAccessExpression& access) {
    const std::string& name = access.MemberName;
    const NameChain chain = TypeNameChainOf(*access.Target);
    if (const ScriptType* own = ScriptTypeNamed(chain))
        if (const ClassMember member = FindMemberOf(*own, name, true, false); member.kind)
            return AssignClassMember(assignment, member, name);
    if (const HostType* type = resolver_.ResolveType(chain)) return AssignHostStatic(assignment, *type, name);
    if (const HostType* type = PolicyHidesMembers(*access.Target, name, true))
        return FailValue(assignment.Location, fmt::format("No settable field or property '{}' on {}.{}", name, type->Name,
                                                          MemberNoteSuffix(*type, name)));
    EmitExpression(*access.Target);
    AssignMemberOfTop(assignment, name);
}

void BodyEmitter::AssignClassMember(const AssignmentExpression& assignment, const ClassMember& member,
                                    const std::string& name) {
    if (member.kind == ClassMember::Instance) {
        EmitInstanceOf(*member.type, assignment.Location);
        return AssignMemberOfTop(assignment, name);
    }
    EmitNewValue(assignment, [&] {
        if (FindMemberOf(*member.type, name, false, false).kind) EmitClassMember(member, name, assignment.Location);
        else
            FailValue(assignment.Location,
                      fmt::format("Compound assignment needs a getter on '{}.{}'", member.type->Name, name));
    });
    if (member.kind == ClassMember::StaticField) {
        if (member.field->DeclaredType) Op(Cast, Const(member.field->DeclaredType));
        Op(StoreScriptStaticField, Const(member.type), uint16_t(member.field->Slot));
    } else {
        Op(Dup);
        Op(CallScriptStatic, Const(member.type), NameOf("set_" + name), NewCache(), Count(1));
        Op(Pop);
    }
}

void BodyEmitter::AssignHostStatic(const AssignmentExpression& assignment, const HostType& type, const std::string& name) {
    const HostMember* const member = FindStaticMember(type, name, true);
    if (!member) return FailValue(assignment.Location, MissingStaticMemberMessage(type, name));
    if (!member->CanWrite)
        return FailValue(assignment.Location,
                         member->Kind == MemberKind::Field
                             ? fmt::format("Cannot assign to read-only static field '{}.{}'", type.ShortName, name)
                             : fmt::format("Static property '{}.{}' has no setter", type.ShortName, name));
    EmitNewValue(assignment, [&] { Op(LoadStaticMember, Const(member)); });
    Op(StoreStaticMember, Const(member));
}

void BodyEmitter::AssignMemberOfTop(const AssignmentExpression& assignment, const std::string& name) {
    EmitNewValue(assignment, [&] { Op(Dup), Op(LoadMemberDynamic, NameOf(name), NewCache()); });
    Op(StoreMemberDynamic, NameOf(name), NewCache());
}

// On anything but a local it is += 1, and x++ takes the 1 off the result again.
void BodyEmitter::EmitIncrement(const UnaryExpression& step, bool keepsValue) {
    const bool up = step.Operator == UnaryOperator::PreIncrement || step.Operator == UnaryOperator::PostIncrement;
    const bool givesOld = keepsValue && step.Operator >= UnaryOperator::PostIncrement;
    const auto* const name = step.Operand->As<IdentifierExpression>();
    if (const std::optional<uint16_t> slot = name ? TryGetLocal(name->Name) : std::nullopt) {
        CheckCapturedWrite(*name, *slot);
        Op(LoadLocal, *slot);
        if (givesOld) Op(Dup);
        Op(up ? Inc : Dec);
        if (locals_[*slot].declared == Builtin().Char) Op(Cast, Const(Builtin().Char));
        if (keepsValue && !givesOld) Op(Dup);
        Op(StoreLocal, *slot);
    } else if (name ? FindClassMember(name->Name, true).kind != ClassMember::None
                    : step.Operand->As<MemberAccessExpression>() || step.Operand->As<IndexExpression>()) {
        const Builder make{unit_.Arena, step.Location};
        const AssignmentOperator op = up ? AssignmentOperator::AddAssign : AssignmentOperator::SubtractAssign;
        EmitAssignment(*make.Make<AssignmentExpression>(op, step.Operand, make.Integer(1)), keepsValue);
        if (givesOld) Op(PushI64, int64_t(1)), Op(up ? Sub : Add);
    } else {
        FailValue(step.Location, "Increment/decrement supports local variables, member access, and indexers");
    }
}

}  // namespace VYRGames::Scripting::Emit
