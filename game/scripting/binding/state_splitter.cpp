#include "game/scripting/binding/state_splitter.h"

#include <span>
#include <utility>

namespace VYRGames::Scripting::Binding {
namespace {

class StateSplitter {
public:
    StateSplitter(AsyncLoweringContext& context, const SourceLocation& at) : context(context), make{context.arena, at} {}

    const BlockStatement* MoveNextBody(const Statement* body) {
        Split(body);
        Emit(Completion(make.Null()));
        Nodes<Statement> dispatch;
        if (dispatchLabelled) dispatch.push_back(make.Label("__dispatch"));
        for (size_t id = 0; id < states.size(); ++id)
            dispatch.push_back(
                If(make.Make<BinaryExpression>(BinaryOperator::Equal, make.Name("__pc"), make.Integer(id)), states[id]));
        dispatch.push_back(make.Return(nullptr));

        const Expression* exception = make.Name("__ex");
        const CatchClause failure{
            ExceptionType(), "__ex",
            make.Block({make.Make<IfStatement>(BuilderCall(make, "TryDispatchException", {This(), exception}),
                                               make.Make<ContinueStatement>()),
                        Set("__state", make.Integer(-2)), Call("SetException", {make.Name("__builder"), exception}),
                        make.Return(nullptr)}),
            make.at};
        return Forever({make.Make<TryStatement>(Forever(dispatch), std::vector{failure})});
    }

private:
    struct Loop {
        int next, exit, depth;
        size_t finallies;  // how many are open around it
    };
    struct Finally {
        int state, depth;
        bool left = false;  // by a break or continue; its field then holds the state to go on with

        std::string Field() const { return "__leave" + std::to_string(state); }
    };

    static bool Suspends(const Statement* statement) {
        return AwaitFinder(statement) ||
               AnyStatement(statement, [](const Statement* s) { return s->As<DebugStepStatement>() != nullptr; });
    }

    void Split(const Statement* statement) {
        const SourceLocation outer = std::exchange(make.at, statement->Location);
        if (auto* block = statement->As<BlockStatement>())
            for (const Statement* inner : block->Statements) Split(inner);
        else if (auto* group = statement->As<StatementGroup>())
            for (const Statement* inner : group->Statements) Split(inner);
        else if (auto* declaration = statement->As<LocalVariableDeclaration>()) SplitDeclaration(*declaration);
        else if (auto* effect = statement->As<ExpressionStatement>(); effect && effect->Expression->As<AwaitExpression>())
            SplitAwait(*effect->Expression->As<AwaitExpression>(), "");
        else if (auto* branch = statement->As<IfStatement>(); branch && Suspends(branch)) SplitIf(*branch);
        else if (auto* loop = statement->As<WhileStatement>(); loop && Suspends(loop)) SplitWhile(*loop);
        else if (auto* attempt = statement->As<TryStatement>()) SplitTry(*attempt);
        else if (auto* step = statement->As<DebugStepStatement>()) SplitDebugStep(*step);
        else if (auto* entry = statement->As<DebugEnterStatement>())
            Emit(Set("__dbgF", make.Make<DebugOpExpression>(DebugOp::Enter, Nodes<Expression>{}, "", entry->MethodName,
                                                            entry->TypeName)));
        else Emit(RetargetJumps(statement, false, false));
        make.at = outer;
    }

    void SplitDeclaration(const LocalVariableDeclaration& declaration) {
        for (const VariableDeclarator& local : declaration.Declarators) {
            if (!local.Initializer) continue;
            if (auto* await = local.Initializer->As<AwaitExpression>()) SplitAwait(*await, local.Name);
            else Emit(Set(local.Name, local.Initializer));
        }
    }

    void SplitAwait(const AwaitExpression& await, const std::string& into) {
        const std::string awaiter = context.NewAwaiter();
        const int resume = NewState();
        Emit(Suspension(awaiter, await.Operand, resume));
        GoOn(resume, resume);
        const Expression* result = BuilderCall(make, "GetResult", {make.Name(awaiter)});
        Emit(into.empty() ? make.Do(result) : Set(into, result));
        Emit(Set(awaiter, make.Null()));
    }

    void SplitIf(const IfStatement& branch) {
        const int then = NewState(), otherwise = NewState(), join = branch.Else ? NewState() : otherwise;
        Emit(make.Make<IfStatement>(branch.Condition, Jump(then), Jump(otherwise)));
        current = then;
        Split(branch.Then);
        GoOn(join, otherwise);
        if (!branch.Else) return;
        Split(branch.Else);
        GoOn(join, join);
    }

    void SplitWhile(const WhileStatement& loop) {
        const int condition = NewState(), body = NewState(), exit = NewState();
        GoOn(condition, condition);
        Emit(make.Make<IfStatement>(loop.Condition, Jump(body), Jump(exit)));
        current = body;
        loops.push_back({condition, exit, handlerDepth, finallies.size()});
        Split(loop.Body);
        loops.pop_back();
        GoOn(condition, exit);
    }

    void SplitTry(const TryStatement& attempt) {
        const int catches = int(attempt.Catches.size()), guard = attempt.Finally ? 1 : 0, depth = handlerDepth;
        const int body = NewState();
        for (int i = 0; i < catches; ++i) NewState();
        const int after = NewState(), exit = guard ? NewState() : after;
        if (guard) {
            Emit(Call("PushFinally", {This(), make.Integer(after)}));
            finallies.push_back({after, depth});
        }
        for (int i = catches - 1; i >= 0; --i)  // so that the first clause lies on top
            PushHandler(body + 1 + i, CaughtName(attempt.Catches[i].ExceptionType), *attempt.Catches[i].VariableName, after);
        GoOn(body, body);
        handlerDepth = depth + guard + catches;
        Split(attempt.Body);
        Emit(Jump(after, guard + catches));
        for (int i = 0; i < catches; ++i) {
            current = body + 1 + i;
            for (int later = i + 1; later < catches; ++later) Emit(Call("PopHandler", {This()}));
            handlerDepth = depth + guard;
            Split(attempt.Catches[i].Body);
            Emit(Jump(after, guard));
        }
        handlerDepth = depth;
        current = after;
        if (guard) SplitFinally(attempt.Finally, body, exit);
    }

    // Ends by taking up what brought it here: an exception, a return, a break or continue, or just the end of the try.
    void SplitFinally(const BlockStatement* block, int tryState, int exit) {
        const Finally frame = finallies.back();
        finallies.pop_back();
        Split(block);
        const std::string thrown = context.NewTemp();
        Emit(If(IsSet("__pendingEx"),
                {make.Declare(nullptr, thrown, make.Name("__pendingEx")), Set("__pendingEx", make.Null()),
                 make.Make<ThrowStatement>(make.Make<CastExpression>(ExceptionType(), make.Name(thrown)))}));
        Emit(If(make.Name("__hasPendingRet"),
                finallies.empty()
                    ? Nodes<Statement>{Set("__hasPendingRet", make.Boolean(false)), Completion(make.Name("__pendingRet"))}
                    : Nodes<Statement>{Jump(finallies.back().state, handlerDepth - finallies.back().depth)}));
        if (frame.left) {
            context.AddField(frame.Field());
            states[tryState].insert(states[tryState].begin(), Set(frame.Field(), make.Null()));
            Emit(If(IsSet(frame.Field()), {Set("__pc", make.Name(frame.Field())), make.Make<ContinueStatement>()}));
        }
        GoOn(exit, exit);
    }

    // For a statement that is kept whole; the flags tell what stands around it within the state.
    const Statement* RetargetJumps(const Statement* statement, bool inLoop, bool inSwitch) {
        if (auto* exit = statement->As<ReturnStatement>()) {
            const Expression* value = exit->Value ? exit->Value : make.Null();
            if (finallies.empty()) return Completion(value);
            return make.Block({Set("__pendingRet", value), Set("__hasPendingRet", make.Boolean(true)),
                               Jump(finallies.back().state, handlerDepth - finallies.back().depth, inLoop)});
        }
        if (!loops.empty() && !inLoop) {
            if (statement->As<ContinueStatement>()) return Leave(loops.back().next);
            if (statement->As<BreakStatement>() && !inSwitch) return Leave(loops.back().exit);
        }
        return RewriteStatements(context.arena, statement, [&](const Statement* child) {
            return RetargetJumps(child, inLoop || statement->As<WhileStatement>(),
                                 inSwitch || statement->As<SwitchStatement>());
        });
    }

    // Jumps to a state of the innermost loop, by way of each finally in between.
    const Statement* Leave(int target) {
        int depth = loops.back().depth;
        Nodes<Statement> way;
        for (Finally& frame : std::span(finallies).subspan(loops.back().finallies)) {
            way.push_back(Jump(target, frame.depth - depth));
            const int onward = NewState();
            states[onward] = std::exchange(way, {Set(frame.Field(), make.Integer(onward))});
            frame.left = true;
            target = frame.state;
            depth = frame.depth;
        }
        way.push_back(Jump(target, handlerDepth - depth));
        return make.Block(std::move(way));
    }

    void SplitDebugStep(const DebugStepStatement& step) {
        const int start = NewState();
        GoOn(start, start);
        EmitDebugSuspension(DebugOp::Step, {make.Name("__dbgF")}, step);
        Emit(make.Do(make.Make<DebugOpExpression>(DebugOp::EndStep, Nodes<Expression>{make.Name("__dbgF")})));
        if (!step.IsGuarded) return Split(step.Inner);

        const int fault = NewState(), next = NewState();
        PushHandler(fault, "", "__dbgE", next);
        ++handlerDepth;
        Split(step.Inner);
        --handlerDepth;
        Emit(Jump(next, 1));
        current = fault;
        const Nodes<Expression> failure{make.Name("__dbgF"), make.Name("__dbgE")};
        EmitDebugSuspension(DebugOp::Fault, failure, step);
        Emit(make.Make<IfStatement>(make.Make<DebugOpExpression>(DebugOp::Decide, failure), Jump(start)));
        ResetLocals(step.Inner);
        Emit(Set("__dbgE", make.Null()));
        GoOn(next, next);
    }

    void EmitDebugSuspension(DebugOp op, const Nodes<Expression>& arguments, const DebugStepStatement& step) {
        Emit(Set("__dbgT", make.Make<DebugOpExpression>(op, arguments, step.HandledExceptions)));
        const int resume = NewState();
        Emit(make.Make<IfStatement>(IsSet("__dbgT"), Suspension("__dbgAw", make.Name("__dbgT"), resume)));
        GoOn(resume, resume);
        Emit(Set("__dbgAw", make.Null()));
        Emit(Set("__dbgT", make.Null()));
    }

    void ResetLocals(const Statement* skipped) {
        if (auto* group = skipped->As<StatementGroup>())
            for (const Statement* inner : group->Statements) ResetLocals(inner);
        if (auto* declaration = skipped->As<LocalVariableDeclaration>())
            for (const VariableDeclarator& local : declaration->Declarators)
                Emit(Set(local.Name,
                         declaration->DeclaredType ? make.Make<DefaultExpression>(declaration->DeclaredType) : make.Null()));
    }

    int NewState() {
        states.emplace_back();
        return int(states.size()) - 1;
    }
    void Emit(const Statement* statement) { states[current].push_back(statement); }
    // Ends the current state with a jump, and turns to writing another.
    void GoOn(int target, int next) {
        Emit(Jump(target));
        current = next;
    }
    void PushHandler(int state, const std::string& type, const std::string& variable, int after) {
        Emit(Call("PushHandler", {This(), make.Integer(state), Text(type), Text(variable), make.Integer(after)}));
    }

    // Within a loop that was kept whole, a continue would not reach the dispatch.
    const Statement* Jump(int target, int pops = 0, bool inLoop = false) {
        Nodes<Statement> jump(pops, Call("PopHandler", {This()}));
        jump.insert(jump.end(),
                    {Set("__pc", make.Integer(target)), inLoop ? make.Goto("__dispatch") : make.Make<ContinueStatement>()});
        dispatchLabelled |= inLoop;
        return make.Block(std::move(jump));
    }
    const Statement* Suspension(const std::string& awaiter, const Expression* task, int resume) {
        context.AddField(awaiter);
        const Expression* waiting =
            make.Make<UnaryExpression>(UnaryOperator::LogicalNot, BuilderCall(make, "IsCompleted", {make.Name(awaiter)}));
        return make.Block({Set(awaiter, BuilderCall(make, "GetAwaiter", {task})),
                           If(waiting, {Set("__state", make.Integer(resume)), Set("__pc", make.Integer(resume)),
                                        Call("AwaitOnCompleted", {make.Name(awaiter), This()}), make.Return(nullptr)})});
    }
    const Statement* Completion(const Expression* value) const {
        return make.Block(
            {Set("__state", make.Integer(-2)), Call("SetResult", {make.Name("__builder"), value}), make.Return(nullptr)});
    }
    const BlockStatement* Forever(Nodes<Statement> body) const {
        return make.Block({make.Make<WhileStatement>(make.Boolean(true), make.Block(std::move(body)))});
    }
    const Statement* If(const Expression* condition, Nodes<Statement> then) const {
        return make.Make<IfStatement>(condition, make.Block(std::move(then)));
    }
    const Statement* Set(const std::string& field, const Expression* value) const {
        return make.Assign(make.Name(field), value);
    }
    const Statement* Call(const char* method, Nodes<Expression> arguments) const {
        return make.Do(BuilderCall(make, method, std::move(arguments)));
    }
    const Expression* IsSet(const std::string& field) const {
        return make.Make<BinaryExpression>(BinaryOperator::NotEqual, make.Name(field), make.Null());
    }
    const Expression* This() const { return make.Make<ThisExpression>(); }
    const Expression* Text(const std::string& name) const {
        const std::u16string value(name.begin(), name.end());
        return make.Make<LiteralExpression>(LiteralKind::String, value, u'"' + value + u'"');
    }
    const TypeRef* ExceptionType() const { return make.Make<NamedTypeRef>(std::vector<std::string>{"System", "Exception"}); }
    // Empty catches everything.
    static std::string CaughtName(const TypeRef* type) {
        if (!type) return "";
        return type->As<NamedTypeRef>() ? type->As<NamedTypeRef>()->Parts.back() : type->ToString();
    }

    AsyncLoweringContext& context;
    Builder make;
    std::vector<Nodes<Statement>> states{1};
    int current = 0;
    std::vector<Loop> loops;
    std::vector<Finally> finallies;
    int handlerDepth = 0;  // how many records the generated code has pushed at this point
    bool dispatchLabelled = false;
};

}  // namespace

const BlockStatement* SplitIntoStates(AsyncLoweringContext& context, const Statement* body, const SourceLocation& at) {
    return StateSplitter(context, at).MoveNextBody(body);
}

}  // namespace VYRGames::Scripting::Binding
