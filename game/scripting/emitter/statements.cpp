#include "game/scripting/emitter/body_emitter.h"

namespace VYRGames::Scripting::Emit {

using enum OpCode;

void BodyEmitter::EmitStatements(const Nodes<Statement>& statements) {
    for (const Statement* statement : statements) EmitStatement(*statement);
}

void BodyEmitter::EmitStatement(const Statement& statement) {
    Visit(statement);
    if (auto* group = statement.As<StatementGroup>()) return EmitStatements(group->Statements);
    if (auto* effect = statement.As<ExpressionStatement>()) return EmitEffect(*effect->Expression);
    if (auto* declaration = statement.As<LocalVariableDeclaration>()) return EmitLocalDeclaration(*declaration);
    if (auto* branch = statement.As<IfStatement>()) return EmitIf(*branch);
    if (auto* loop = statement.As<WhileStatement>()) return EmitLoop(loop->Condition, *loop->Body, {}, nullptr);
    if (auto* loop = statement.As<DoWhileStatement>()) return EmitLoop(nullptr, *loop->Body, {}, loop->Condition);
    if (auto* loop = statement.As<ForeachStatement>()) return EmitForeach(*loop);
    if (auto* choice = statement.As<SwitchStatement>()) return EmitSwitch(*choice);
    if (auto* exit = statement.As<ReturnStatement>()) return EmitReturn(*exit);
    if (statement.As<BreakStatement>() || statement.As<ContinueStatement>()) return EmitBreakOrContinue(statement);
    if (auto* exit = statement.As<ThrowStatement>()) return EmitThrow(*exit);
    if (auto* attempt = statement.As<TryStatement>()) return EmitTry(*attempt);
    if (auto* jump = statement.As<GotoStatement>()) return EmitGoto(*jump);
    if (auto* labeled = statement.As<LabeledStatement>()) return DefineLabel(*labeled), EmitStatement(*labeled->Statement);
    if (auto* step = statement.As<DebugStepStatement>()) return EmitDebugStep(*step);
    if (auto* entry = statement.As<DebugEnterStatement>()) return EmitDebugEnter(*entry);

    const Scope scope(*this);
    if (auto* block = statement.As<BlockStatement>()) {
        EmitStatements(block->Statements);
    } else if (auto* loop = statement.As<ForStatement>()) {
        if (loop->Initializer) EmitStatement(*loop->Initializer);
        EmitLoop(loop->Condition, *loop->Body, loop->Updates, nullptr);
    } else if (auto* context = statement.As<CheckedStatement>()) {
        const int before = std::exchange(checked_, checked_ + (context->IsChecked ? 1 : -1));
        EmitStatement(*context->Body);
        checked_ = before;
    } else {
        ReportError(statement.Location, std::string("Unsupported statement: ") +
                                            (statement.As<UsingStatement>() ? "UsingStatement" : "YieldStatement"));
    }
}

void BodyEmitter::EmitLocalDeclaration(const LocalVariableDeclaration& declaration) {
    const HostType* const written = resolver_.ResolveTypeRef(declaration.DeclaredType);
    for (const VariableDeclarator& local : declaration.Declarators) {
        const Expression* const value = local.Initializer;
        const HostType* known = written || !value ? written : value->ResolvedType;
        if (known == Builtin().Object) known = nullptr;
        const bool infers = !known && !declaration.DeclaredType && value && resolver_.Policy;
        const HostType* const inferred = infers ? StaticTypeOf(*value) : nullptr;
        const uint16_t slot = Declare(local.Name);
        locals_[slot] = {known, inferred};
        if (!value) continue;

        if (auto* lambda = value->As<LambdaExpression>()) EmitLambda(*lambda, local.Name);
        else EmitExpression(*value);
        if (known) Op(Cast, Const(known));
        Op(StoreLocal, slot);
    }
}

void BodyEmitter::EmitIf(const IfStatement& branch) {
    EmitExpression(*branch.Condition);
    const int otherwise = JumpForward(JumpIfFalse);
    EmitStatement(*branch.Then);
    if (!branch.Else) return PatchHere(otherwise);
    const int end = JumpForward();
    PatchHere(otherwise);
    EmitStatement(*branch.Else);
    PatchHere(end);
}

// While, for and do: a condition `before` the body, `after` it, or none.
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
    const HostType* element = resolver_.ResolveTypeRef(each.ElementType);
    if (const HostType* source = element || !resolver_.Policy ? nullptr : StaticTypeOf(*each.Source))
        element = ElementTypeOf(*source);
    EmitExpression(*each.Source);
    Op(CallInstanceDynamic, NameOf("GetEnumerator"), NewCache(), Count(0));
    const uint16_t enumerator = StoreInNewSlot(), variable = Declare(each.VariableName);
    if (resolver_.Policy) locals_[variable].inferred = element;

    const int32_t top = builder_.Position();
    Op(LoadLocal, enumerator);
    Op(CallInstanceDynamic, NameOf("MoveNext"), NewCache(), Count(0));
    const int end = JumpForward(JumpIfFalse);
    Op(LoadLocal, enumerator);
    Op(LoadMemberDynamic, NameOf("Current"), NewCache());
    Op(StoreLocal, variable);
    const LoopContext loop = EmitLoopBody(*each.Body);
    Op(Jump, top);
    PatchHere(end);
    PatchHere(loop.breaks);
}

// A continue goes on right after it; the breaks are left to patch.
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
    EmitExpression(*choice.Switched);
    const uint16_t subject = StoreInNewSlot();
    const std::size_t count = choice.Sections.size();
    std::vector<Jumps> entries(count + 1);  // the last is the end
    std::vector<Bindings> bindings(count);
    std::size_t byDefault = count;
    for (std::size_t i = 0; i < count; i++)
        for (const SwitchLabel& label : choice.Sections[i].Labels)
            if (label.Pattern || label.Value) EmitSwitchLabel(label, subject, entries[i], bindings[i]);
            else byDefault = i;
    entries[byDefault].push_back(JumpForward());

    loops_.push_back({true, tries_.size()});
    for (std::size_t i = 0; i < count; i++) {
        PatchHere(entries[i]);
        const Scope section(*this);
        for (const auto& [name, slot] : bindings[i]) scope_->Names[name] = slot;
        EmitStatements(choice.Sections[i].Statements);
        entries[count].push_back(JumpForward());
    }
    PatchHere(entries[count]);
    PatchHere(loops_.back().breaks);
    loops_.pop_back();
}

void BodyEmitter::EmitSwitchLabel(const SwitchLabel& label, uint16_t subject, Jumps& entries, Bindings& ofSection) {
    Jumps failures;
    Bindings bound;
    if (label.Pattern) EmitPatternTest(subject, *label.Pattern, failures, &bound);
    else EmitComparison(subject, Eq, *label.Value, failures);
    if (label.Guard) {
        const Scope scope(*this);
        for (const auto& [name, slot] : bound) scope_->Names[name] = slot;
        EmitExpression(*label.Guard);
        failures.push_back(JumpForward(JumpIfFalse));
    }
    entries.push_back(JumpForward());
    ofSection.insert(ofSection.end(), bound.begin(), bound.end());
    PatchHere(failures);
}

}  // namespace VYRGames::Scripting::Emit
