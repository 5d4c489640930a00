#include "game/scripting/emitter/body_emitter.h"

namespace game::scripting {

using enum OpCode;

static constexpr const char* kSubject = "<subject>";  // no script can use this name

void BodyEmitter::EmitPatternTest(uint16_t subject, const Pattern& pattern, Jumps& failures, Bindings* bindings) {
    Visit(pattern);
    if (auto* any = pattern.As<VarPattern>()) {
        Bind(subject, any->name, bindings);
    } else if (auto* constant = pattern.As<ConstantPattern>()) {
        EmitComparison(subject, Eq, *constant->constant, failures);
    } else if (auto* relation = pattern.As<RelationalPattern>()) {
        EmitComparison(subject, OpCodeOf(relation->op), *relation->constant, failures);
    } else if (auto* type = pattern.As<TypePattern>()) {
        EmitTypeTest(subject, *type, failures, bindings);
    } else if (auto* negation = pattern.As<NotPattern>()) {
        Jumps matches;
        EmitPatternTest(subject, *negation->inner, matches);
        failures.push_back(JumpForward());
        PatchHere(matches);
    } else if (auto* both = pattern.As<BinaryPattern>(); both && both->isAnd) {
        EmitPatternTest(subject, *both->left, failures, bindings);
        EmitPatternTest(subject, *both->right, failures, bindings);
    } else if (both) {
        Jumps leftFailures;
        EmitPatternTest(subject, *both->left, leftFailures);
        const int matched = JumpForward();
        PatchHere(leftFailures);
        EmitPatternTest(subject, *both->right, failures);
        PatchHere(matched);
    }
}

void BodyEmitter::EmitTypeTest(uint16_t subject, const TypePattern& pattern, Jumps& failures, Bindings* bindings) {
    if (const HostType* type = resolver_.ResolveTypeRef(pattern.targetType)) {
        Op(LoadLocal, subject);
        Op(IsType, Const(type));
        failures.push_back(JumpForward(JumpIfFalse));
        if (pattern.name) Bind(subject, *pattern.name, bindings);
        return;
    }

    // The parser takes State.Racing for a type.
    const auto* const named = pattern.targetType->As<NamedTypeRef>();
    const NameChain owner = named && !pattern.name ? NameChain(named->parts.begin(), named->parts.end() - 1) : NameChain();
    if (!ScriptTypeNamed(owner) && !resolver_.ResolveType(owner))
        return ReportError(pattern.location, "Cannot resolve type in pattern: " + pattern.targetType->ToString());
    const Builder make{unit_.arena, pattern.location};
    const Expression* constant = nullptr;
    for (const std::string& part : named->parts) constant = constant ? make.Member(constant, part) : make.Name(part);
    EmitComparison(subject, Eq, *constant, failures);
}

void BodyEmitter::EmitComparison(uint16_t subject, OpCode comparison, const Expression& constant, Jumps& failures) {
    Op(LoadLocal, subject);
    EmitExpression(constant);
    Op(comparison);
    failures.push_back(JumpForward(JumpIfFalse));
}

void BodyEmitter::Bind(uint16_t subject, const std::string& name, Bindings* bindings) {
    if (!bindings && IsInStateMachine() && currentType_->fields.contains(name)) {  // it is still needed after a wait
        scope_->names[kSubject] = subject;
        const Builder make{unit_.arena, {}};
        return EmitEffect(
            *make.Make<AssignmentExpression>(AssignmentOperator::Assign, make.Name(name), make.Name(kSubject)));
    }
    Op(LoadLocal, subject);
    Op(Own);
    const uint16_t slot = StoreInNewSlot();
    if (bindings) bindings->emplace_back(name, slot);
    else scope_->names[name] = slot;
}

// What the pattern names stays visible in the rest of the scope.
void BodyEmitter::EmitIs(const IsExpression& test) {
    EmitExpression(*test.operand);
    const Pattern* const pattern =
        test.pattern ? test.pattern : unit_.arena.Make<TypePattern>(test.location, test.targetType, test.patternName);
    Jumps failures;
    EmitPatternTest(StoreInNewSlot(), *pattern, failures);
    Op(PushTrue);
    const int end = JumpForward();
    PatchHere(failures);
    Op(PushFalse);
    PatchHere(end);
}

// The value is null if no arm matches.
void BodyEmitter::EmitSwitchExpression(const SwitchExpression& choice) {
    EmitExpression(*choice.operand);
    const uint16_t subject = StoreInNewSlot();
    Jumps ends;
    for (const SwitchExpressionArm& arm : choice.arms) {
        const Scope scope(*this);
        Jumps failures;
        EmitPatternTest(subject, *arm.pattern, failures);
        if (arm.guard) EmitExpression(*arm.guard), failures.push_back(JumpForward(JumpIfFalse));
        EmitExpression(*arm.result);
        ends.push_back(JumpForward());
        PatchHere(failures);
    }
    Op(PushNull);
    PatchHere(ends);
}

}  // namespace game::scripting
