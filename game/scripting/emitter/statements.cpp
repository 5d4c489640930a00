#include "game/scripting/emitter/body_emitter.h"

namespace game::scripting {

using enum OpCode;

void BodyEmitter::EmitStatements(const Nodes<Statement>& statements) {
    for (const Statement* statement : statements) EmitStatement(*statement);
}

void BodyEmitter::EmitStatement(const Statement& statement) {
    Visit(statement);
    if (auto* group = statement.As<StatementGroup>()) return EmitStatements(group->statements);
    if (auto* effect = statement.As<ExpressionStatement>()) return EmitEffect(*effect->expression);
    if (auto* declaration = statement.As<LocalVariableDeclaration>()) return EmitLocalDeclaration(*declaration);
    if (auto* branch = statement.As<IfStatement>()) return EmitIf(*branch);
    if (auto* loop = statement.As<WhileStatement>()) return EmitLoop(loop->condition, *loop->body, {}, nullptr);
    if (auto* loop = statement.As<DoWhileStatement>()) return EmitLoop(nullptr, *loop->body, {}, loop->condition);
    if (auto* loop = statement.As<ForeachStatement>()) return EmitForeach(*loop);
    if (auto* choice = statement.As<SwitchStatement>()) return EmitSwitch(*choice);
    if (auto* exit = statement.As<ReturnStatement>()) return EmitReturn(*exit);
    if (statement.As<BreakStatement>() || statement.As<ContinueStatement>()) return EmitBreakOrContinue(statement);
    if (auto* exit = statement.As<ThrowStatement>()) return EmitThrow(*exit);
    if (auto* attempt = statement.As<TryStatement>()) return EmitTry(*attempt);
    if (auto* jump = statement.As<GotoStatement>()) return EmitGoto(*jump);
    if (auto* labeled = statement.As<LabeledStatement>()) return DefineLabel(*labeled), EmitStatement(*labeled->statement);
    if (auto* step = statement.As<DebugStepStatement>()) return EmitDebugStep(*step);
    if (auto* entry = statement.As<DebugEnterStatement>()) return EmitDebugEnter(*entry);

    const Scope scope(*this);
    if (auto* block = statement.As<BlockStatement>()) {
        EmitStatements(block->statements);
    } else if (auto* loop = statement.As<ForStatement>()) {
        if (loop->initializer) EmitStatement(*loop->initializer);
        EmitLoop(loop->condition, *loop->body, loop->updates, nullptr);
    } else if (auto* context = statement.As<CheckedStatement>()) {
        const int before = std::exchange(checked_, checked_ + (context->isChecked ? 1 : -1));
        EmitStatement(*context->body);
        checked_ = before;
    } else {
        ReportError(statement.location,
                    std::string("Unsupported statement: ") +
                        (statement.As<UsingStatement>() ? "UsingStatement"
                                                        : "YieldStatement (yield return cannot stand in a switch: use if)"));
    }
}

void BodyEmitter::EmitLocalDeclaration(const LocalVariableDeclaration& declaration) {
    const HostType* const written = resolver_.ResolveTypeRef(declaration.declaredType);
    for (const VariableDeclarator& local : declaration.declarators) {
        const Expression* const value = local.initializer;
        const HostType* known = written || !value ? written : value->resolvedType;
        if (known == Builtin().object) known = nullptr;
        const bool infers = !known && !declaration.declaredType && value;
        const HostType* const inferred = infers ? StaticTypeOf(*value) : nullptr;
        const uint16_t slot = Declare(local.name);
        locals_[slot] = {known, inferred};
        if (!value) continue;

        if (auto* lambda = value->As<LambdaExpression>()) EmitLambda(*lambda, local.name);
        else EmitExpression(*value);
        if (known) Op(Cast, Const(known));
        EmitOwn(known ? known : inferred, value);
        Op(StoreLocal, slot);
    }
}

void BodyEmitter::EmitIf(const IfStatement& branch) {
    EmitExpression(*branch.condition);
    const int otherwise = JumpForward(JumpIfFalse);
    EmitStatement(*branch.then);
    if (!branch.otherwise) return PatchHere(otherwise);
    const int end = JumpForward();
    PatchHere(otherwise);
    EmitStatement(*branch.otherwise);
    PatchHere(end);
}

// Compiles while, for and do: the condition is tested `before` the body, `after` it, or there is none.
void BodyEmitter::EmitLoop(const Expression* before, const Statement& body, const Nodes<Expression>& updates,
                           const Expression* after) {
    const int32_t top = builder_.Position();
    Jumps ends;
    if (before) EmitExpression(*before), ends.push_back(JumpForward(JumpIfFalse));
    const LoopContext loop = EmitLoopBody(body);
    for (const Expression* update : updates) EmitEffect(*update);
    if (after) EmitExpression(*after);
    Op(after ? JumpIfTrue : Jump, top);
    PatchHere(ends);
    PatchHere(loop.breaks);
}

void BodyEmitter::EmitForeach(const ForeachStatement& each) {
    const Scope scope(*this);
    const HostType* element = resolver_.ResolveTypeRef(each.elementType);
    if (const HostType* source = element || !resolver_.policy ? nullptr : StaticTypeOf(*each.source))
        element = ElementTypeOf(*source);
    EmitExpression(*each.source);
    Op(CallInstanceDynamic, NameOf("GetEnumerator"), NewCache(), Count(0));
    const uint16_t enumerator = StoreInNewSlot(), variable = Declare(each.variableName);
    if (resolver_.policy) locals_[variable].inferred = element;

    const int32_t top = builder_.Position();
    Op(LoadLocal, enumerator);
    Op(CallInstanceDynamic, NameOf("MoveNext"), NewCache(), Count(0));
    const int end = JumpForward(JumpIfFalse);
    Op(LoadLocal, enumerator);
    Op(LoadMemberDynamic, NameOf("Current"), NewCache());
    Op(StoreLocal, variable);
    const LoopContext loop = EmitLoopBody(*each.body);
    Op(Jump, top);
    PatchHere(end);
    PatchHere(loop.breaks);
}

// A continue goes on right after the body; the caller has to patch the breaks.
BodyEmitter::LoopContext BodyEmitter::EmitLoopBody(const Statement& body) {
    loops_.push_back({false, tries_.size()});
    EmitStatement(body);
    LoopContext loop = std::move(loops_.back());
    loops_.pop_back();
    PatchHere(loop.continues);
    return loop;
}

// All labels are tested before the default is taken, and no section falls into the next.
void BodyEmitter::EmitSwitch(const SwitchStatement& choice) {
    const Scope scope(*this);
    EmitExpression(*choice.switched);
    const uint16_t subject = StoreInNewSlot();
    const std::size_t count = choice.sections.size();
    std::vector<Jumps> entries(count + 1);  // the last entry is the end of the switch
    std::vector<Bindings> bindings(count);
    std::size_t byDefault = count;
    for (std::size_t i = 0; i < count; i++)
        for (const SwitchLabel& label : choice.sections[i].labels)
            if (label.pattern || label.value) EmitSwitchLabel(label, subject, entries[i], bindings[i]);
            else byDefault = i;
    entries[byDefault].push_back(JumpForward());

    loops_.push_back({true, tries_.size()});
    for (std::size_t i = 0; i < count; i++) {
        PatchHere(entries[i]);
        const Scope section(*this);
        for (const auto& [name, slot] : bindings[i]) scope_->names[name] = slot;
        EmitStatements(choice.sections[i].statements);
        entries[count].push_back(JumpForward());
    }
    PatchHere(entries[count]);
    PatchHere(loops_.back().breaks);
    loops_.pop_back();
}

void BodyEmitter::EmitSwitchLabel(const SwitchLabel& label, uint16_t subject, Jumps& entries, Bindings& ofSection) {
    Jumps failures;
    Bindings bound;
    if (label.pattern) EmitPatternTest(subject, *label.pattern, failures, &bound);
    else EmitComparison(subject, Eq, *label.value, failures);
    if (label.guard) {
        const Scope scope(*this);
        for (const auto& [name, slot] : bound) scope_->names[name] = slot;
        EmitExpression(*label.guard);
        failures.push_back(JumpForward(JumpIfFalse));
    }
    entries.push_back(JumpForward());
    ofSection.insert(ofSection.end(), bound.begin(), bound.end());
    PatchHere(failures);
}

}  // namespace game::scripting
