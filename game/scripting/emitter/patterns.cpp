#include "game/scripting/emitter/body_emitter.h"

namespace VYRGames::Scripting::Emit {

using enum OpCode;

void BodyEmitter::EmitPatternTest(uint16_t subject, const Pattern& pattern, Jumps& failures, Bindings* bindings) {
    Visit(pattern);
    if (auto* any = pattern.As<VarPattern>()) {
        Bind(subject, any->Name, bindings);
    } else if (auto* constant = pattern.As<ConstantPattern>()) {
        EmitComparison(subject, Eq, *constant->Constant, failures);
    } else if (auto* relation = pattern.As<RelationalPattern>()) {
        EmitComparison(subject, OpCodeOf(relation->Operator), *relation->Constant, failures);
    } else if (auto* type = pattern.As<TypePattern>()) {
        EmitTypeTest(subject, *type, failures, bindings);
    } else if (auto* negation = pattern.As<NotPattern>()) {
        Jumps matches;
        EmitPatternTest(subject, *negation->Inner, matches);
        failures.push_back(JumpForward());
        PatchHere(matches);
    } else if (auto* both = pattern.As<BinaryPattern>(); both && both->IsAnd) {
        EmitPatternTest(subject, *both->Left, failures, bindings);
        EmitPatternTest(subject, *both->Right, failures, bindings);
    } else if (both) {
        Jumps leftFailures;
        EmitPatternTest(subject, *both->Left, leftFailures);
        const int matched = JumpForward();
        PatchHere(leftFailures);
        EmitPatternTest(subject, *both->Right, failures);
        PatchHere(matched);
    }
}

void BodyEmitter::EmitTypeTest(uint16_t subject, const TypePattern& pattern, Jumps& failures, Bindings* bindings) {
    if (const HostType* type = resolver_.ResolveTypeRef(pattern.TargetType)) {
        Op(LoadLocal, subject);
        Op(IsType, Const(type));
        failures.push_back(JumpForward(JumpIfFalse));
        if (pattern.Name) Bind(subject, *pattern.Name, bindings);
        return;
    }

    // The parser takes State.Racing for a type.
    const auto* const named = pattern.TargetType->As<NamedTypeRef>();
    const NameChain owner = named && !pattern.Name ? NameChain(named->Parts.begin(), named->Parts.end() - 1) : NameChain();
    if (!ScriptTypeNamed(owner) && !resolver_.ResolveType(owner))
        return ReportError(pattern.Location, "Cannot resolve type in pattern: " + pattern.TargetType->ToString());
    const Builder make{unit_.Arena, pattern.Location};
    const Expression* constant = nullptr;
    for (const std::string& part : named->Parts) constant = constant ? make.Member(constant, part) : make.Name(part);
    EmitComparison(subject, Eq, *constant, failures);
}

void BodyEmitter::EmitComparison(uint16_t subject, OpCode comparison, const Expression& constant, Jumps& failures) {
    Op(LoadLocal, subject);
    EmitExpression(constant);
    Op(comparison);
    failures.push_back(JumpForward(JumpIfFalse));
}

void BodyEmitter::Bind(uint16_t subject, const std::string& name, Bindings* bindings) {
    Op(LoadLocal, subject);
    const uint16_t slot = StoreInNewSlot();
    if (bindings) bindings->emplace_back(name, slot);
    else scope_->Names[name] = slot;
}

// What the pattern names stays visible in the rest of the scope.
void BodyEmitter::EmitIs(const IsExpression& test) {
    EmitExpression(*test.Operand);
    const Pattern* const pattern =
        test.Pattern ? test.Pattern : unit_.Arena.Make<TypePattern>(test.Location, test.TargetType, test.PatternName);
    Jumps failures;
    EmitPatternTest(StoreInNewSlot(), *pattern, failures);
    Op(PushTrue);
    const int end = JumpForward();
    PatchHere(failures);
    Op(PushFalse);
    PatchHere(end);
}

// Null if no arm matches.
void BodyEmitter::EmitSwitchExpression(const SwitchExpression& choice) {
    EmitExpression(*choice.Operand);
    const uint16_t subject = StoreInNewSlot();
    Jumps ends;
    for (const SwitchExpressionArm& arm : choice.Arms) {
        const Scope scope(*this);
        Jumps failures;
        EmitPatternTest(subject, *arm.Pattern, failures);
        if (arm.Guard) EmitExpression(*arm.Guard), failures.push_back(JumpForward(JumpIfFalse));
        EmitExpression(*arm.Result);
        ends.push_back(JumpForward());
        PatchHere(failures);
    }
    Op(PushNull);
    PatchHere(ends);
}

}  // namespace VYRGames::Scripting::Emit
