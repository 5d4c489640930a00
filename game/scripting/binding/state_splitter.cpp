#include "game/scripting/binding/state_splitter.h"

#include <span>
#include <utility>

namespace game::scripting {
namespace {

class StateSplitter {
public:
    StateSplitter(AsyncLoweringContext& context, const SourceLocation& at) : context_(context), make_{context.arena, at} {}

    const BlockStatement* MoveNextBody(const Statement* body) {
        Split(body);
        Emit(Completion(make_.Null()));
        Nodes<Statement> dispatch;
        if (dispatchLabelled_) dispatch.push_back(make_.Label("__dispatch"));
        for (size_t id = 0; id < states_.size(); ++id)
            dispatch.push_back(
                If(make_.Make<BinaryExpression>(BinaryOperator::Equal, make_.Name("__pc"), make_.Integer(id)), states_[id]));
        dispatch.push_back(make_.Return(nullptr));

        const Expression* exception = make_.Name("__ex");
        const CatchClause failure{
            ExceptionType(), "__ex",
            make_.Block({make_.Make<IfStatement>(BuilderCall(make_, "TryDispatchException", {This(), exception}),
                                                 make_.Make<ContinueStatement>()),
                         Set("__state", make_.Integer(-2)), Call("SetException", {make_.Name("__builder"), exception}),
                         make_.Return(nullptr)}),
            make_.at};
        return Forever({make_.Make<TryStatement>(Forever(dispatch), std::vector{failure})});
    }

private:
    struct Loop {
        int next, exit, depth;
        size_t finallies;  // how many finally blocks are open around it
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
        const SourceLocation outer = std::exchange(make_.at, statement->location);
        if (auto* block = statement->As<BlockStatement>())
            for (const Statement* inner : block->statements) Split(inner);
        else if (auto* group = statement->As<StatementGroup>())
            for (const Statement* inner : group->statements) Split(inner);
        else if (auto* declaration = statement->As<LocalVariableDeclaration>()) SplitDeclaration(*declaration);
        else if (auto* effect = statement->As<ExpressionStatement>(); effect && effect->expression->As<AwaitExpression>())
            SplitAwait(*effect->expression->As<AwaitExpression>(), "");
        else if (auto* branch = statement->As<IfStatement>(); branch && Suspends(branch)) SplitIf(*branch);
        else if (auto* loop = statement->As<WhileStatement>(); loop && Suspends(loop)) SplitWhile(*loop);
        else if (auto* attempt = statement->As<TryStatement>()) SplitTry(*attempt);
        else if (auto* step = statement->As<DebugStepStatement>()) SplitDebugStep(*step);
        else if (auto* entry = statement->As<DebugEnterStatement>())
            Emit(Set("__dbgF", make_.Make<DebugOpExpression>(DebugOp::Enter, Nodes<Expression>{}, "", entry->methodName,
                                                             entry->typeName)));
        else Emit(RetargetJumps(statement, false, false));
        make_.at = outer;
    }

    void SplitDeclaration(const LocalVariableDeclaration& declaration) {
        for (const VariableDeclarator& local : declaration.declarators) {
            if (!local.initializer) continue;
            if (auto* await = local.initializer->As<AwaitExpression>()) SplitAwait(*await, local.name);
            else Emit(Set(local.name, local.initializer));
        }
    }

    void SplitAwait(const AwaitExpression& await, const std::string& into) {
        const std::string awaiter = context_.NewAwaiter();
        const int resume = NewState();
        Emit(Suspension(awaiter, await.operand, resume));
        GoOn(resume, resume);
        const Expression* result = BuilderCall(make_, "GetResult", {make_.Name(awaiter)});
        Emit(into.empty() ? make_.Do(result) : Set(into, result));
        Emit(Set(awaiter, make_.Null()));
    }

    void SplitIf(const IfStatement& branch) {
        const int then = NewState(), otherwise = NewState(), join = branch.otherwise ? NewState() : otherwise;
        Emit(make_.Make<IfStatement>(branch.condition, Jump(then), Jump(otherwise)));
        current_ = then;
        Split(branch.then);
        GoOn(join, otherwise);
        if (!branch.otherwise) return;
        Split(branch.otherwise);
        GoOn(join, join);
    }

    void SplitWhile(const WhileStatement& loop) {
        const int condition = NewState(), body = NewState(), exit = NewState();
        GoOn(condition, condition);
        Emit(make_.Make<IfStatement>(loop.condition, Jump(body), Jump(exit)));
        current_ = body;
        loops_.push_back({condition, exit, handlerDepth_, finallies_.size()});
        Split(loop.body);
        loops_.pop_back();
        GoOn(condition, exit);
    }

    void SplitTry(const TryStatement& attempt) {
        const int catches = int(attempt.catches.size()), guard = attempt.finally ? 1 : 0, depth = handlerDepth_;
        const int body = NewState();
        for (int i = 0; i < catches; ++i) NewState();
        const int after = NewState(), exit = guard ? NewState() : after;
        if (guard) {
            Emit(Call("PushFinally", {This(), make_.Integer(after)}));
            finallies_.push_back({after, depth});
        }
        for (int i = catches - 1; i >= 0; --i)  // so that the first clause lies on top
            PushHandler(body + 1 + i, CaughtName(attempt.catches[i].exceptionType), *attempt.catches[i].variableName, after);
        GoOn(body, body);
        handlerDepth_ = depth + guard + catches;
        Split(attempt.body);
        Emit(Jump(after, guard + catches));
        for (int i = 0; i < catches; ++i) {
            current_ = body + 1 + i;
            for (int later = i + 1; later < catches; ++later) Emit(Call("PopHandler", {This()}));
            handlerDepth_ = depth + guard;
            Split(attempt.catches[i].body);
            Emit(Jump(after, guard));
        }
        handlerDepth_ = depth;
        current_ = after;
        if (guard) SplitFinally(attempt.finally, body, exit);
    }

    // A finally block ends by going on with what led into it: an exception, a return, a break or continue, or just the end
    // of the try.
    void SplitFinally(const BlockStatement* block, int tryState, int exit) {
        const Finally frame = finallies_.back();
        finallies_.pop_back();
        Split(block);
        const std::string thrown = context_.NewTemp();
        Emit(If(IsSet("__pendingEx"),
                {make_.Declare(nullptr, thrown, make_.Name("__pendingEx")), Set("__pendingEx", make_.Null()),
                 make_.Make<ThrowStatement>(make_.Make<CastExpression>(ExceptionType(), make_.Name(thrown)))}));
        Emit(If(make_.Name("__hasPendingRet"),
                finallies_.empty()
                    ? Nodes<Statement>{Set("__hasPendingRet", make_.Boolean(false)), Completion(make_.Name("__pendingRet"))}
                    : Nodes<Statement>{Jump(finallies_.back().state, handlerDepth_ - finallies_.back().depth)}));
        if (frame.left) {
            context_.AddField(frame.Field());
            states_[tryState].insert(states_[tryState].begin(), Set(frame.Field(), make_.Null()));
            Emit(If(IsSet(frame.Field()), {Set("__pc", make_.Name(frame.Field())), make_.Make<ContinueStatement>()}));
        }
        GoOn(exit, exit);
    }

    // Adapts the jumps in a statement that isn't split into states. The flags tell whether it lies in a loop or a switch of
    // the same state.
    const Statement* RetargetJumps(const Statement* statement, bool inLoop, bool inSwitch) {
        if (auto* exit = statement->As<ReturnStatement>()) {
            const Expression* value = exit->value ? exit->value : make_.Null();
            if (finallies_.empty()) return Completion(value);
            return make_.Block({Set("__pendingRet", value), Set("__hasPendingRet", make_.Boolean(true)),
                                Jump(finallies_.back().state, handlerDepth_ - finallies_.back().depth, inLoop)});
        }
        if (!loops_.empty() && !inLoop) {
            if (statement->As<ContinueStatement>()) return Leave(loops_.back().next);
            if (statement->As<BreakStatement>() && !inSwitch) return Leave(loops_.back().exit);
        }
        return RewriteStatements(context_.arena, statement, [&](const Statement* child) {
            return RetargetJumps(child, inLoop || statement->As<WhileStatement>(),
                                 inSwitch || statement->As<SwitchStatement>());
        });
    }

    // Jumps to a state of the innermost loop, by way of each finally in between.
    const Statement* Leave(int target) {
        int depth = loops_.back().depth;
        Nodes<Statement> way;
        for (Finally& frame : std::span(finallies_).subspan(loops_.back().finallies)) {
            way.push_back(Jump(target, frame.depth - depth));
            const int onward = NewState();
            states_[onward] = std::exchange(way, {Set(frame.Field(), make_.Integer(onward))});
            frame.left = true;
            target = frame.state;
            depth = frame.depth;
        }
        way.push_back(Jump(target, handlerDepth_ - depth));
        return make_.Block(std::move(way));
    }

    void SplitDebugStep(const DebugStepStatement& step) {
        const int start = NewState();
        GoOn(start, start);
        EmitDebugSuspension(DebugOp::Step, {make_.Name("__dbgF")}, step);
        Emit(make_.Do(make_.Make<DebugOpExpression>(DebugOp::EndStep, Nodes<Expression>{make_.Name("__dbgF")})));
        if (!step.isGuarded) return Split(step.inner);

        const int fault = NewState(), next = NewState();
        PushHandler(fault, "", "__dbgE", next);
        ++handlerDepth_;
        Split(step.inner);
        --handlerDepth_;
        Emit(Jump(next, 1));
        current_ = fault;
        const Nodes<Expression> failure{make_.Name("__dbgF"), make_.Name("__dbgE")};
        EmitDebugSuspension(DebugOp::Fault, failure, step);
        Emit(make_.Make<IfStatement>(make_.Make<DebugOpExpression>(DebugOp::Decide, failure), Jump(start)));
        ResetLocals(step.inner);
        Emit(Set("__dbgE", make_.Null()));
        GoOn(next, next);
    }

    void EmitDebugSuspension(DebugOp op, const Nodes<Expression>& arguments, const DebugStepStatement& step) {
        Emit(Set("__dbgT", make_.Make<DebugOpExpression>(op, arguments, step.handledExceptions)));
        const int resume = NewState();
        Emit(make_.Make<IfStatement>(IsSet("__dbgT"), Suspension("__dbgAw", make_.Name("__dbgT"), resume)));
        GoOn(resume, resume);
        Emit(Set("__dbgAw", make_.Null()));
        Emit(Set("__dbgT", make_.Null()));
    }

    void ResetLocals(const Statement* skipped) {
        if (auto* group = skipped->As<StatementGroup>())
            for (const Statement* inner : group->statements) ResetLocals(inner);
        if (auto* declaration = skipped->As<LocalVariableDeclaration>())
            for (const VariableDeclarator& local : declaration->declarators)
                Emit(Set(local.name, declaration->declaredType ? make_.Make<DefaultExpression>(declaration->declaredType)
                                                               : make_.Null()));
    }

    int NewState() {
        states_.emplace_back();
        return int(states_.size()) - 1;
    }
    void Emit(const Statement* statement) { states_[current_].push_back(statement); }
    // Ends the current state with a jump, and turns to writing another.
    void GoOn(int target, int next) {
        Emit(Jump(target));
        current_ = next;
    }
    void PushHandler(int state, const std::string& type, const std::string& variable, int after) {
        Emit(Call("PushHandler", {This(), make_.Integer(state), Text(type), Text(variable), make_.Integer(after)}));
    }

    // Within a loop that was kept whole, a continue would not reach the dispatch.
    const Statement* Jump(int target, int pops = 0, bool inLoop = false) {
        Nodes<Statement> jump(pops, Call("PopHandler", {This()}));
        jump.insert(jump.end(), {Set("__pc", make_.Integer(target)),
                                 inLoop ? make_.Goto("__dispatch") : make_.Make<ContinueStatement>()});
        dispatchLabelled_ |= inLoop;
        return make_.Block(std::move(jump));
    }
    const Statement* Suspension(const std::string& awaiter, const Expression* task, int resume) {
        context_.AddField(awaiter);
        const Expression* waiting =
            make_.Make<UnaryExpression>(UnaryOperator::LogicalNot, BuilderCall(make_, "IsCompleted", {make_.Name(awaiter)}));
        return make_.Block({Set(awaiter, BuilderCall(make_, "GetAwaiter", {task})),
                            If(waiting, {Set("__state", make_.Integer(resume)), Set("__pc", make_.Integer(resume)),
                                         Call("AwaitOnCompleted", {make_.Name(awaiter), This()}), make_.Return(nullptr)})});
    }
    const Statement* Completion(const Expression* value) const {
        return make_.Block(
            {Set("__state", make_.Integer(-2)), Call("SetResult", {make_.Name("__builder"), value}), make_.Return(nullptr)});
    }
    const BlockStatement* Forever(Nodes<Statement> body) const {
        return make_.Block({make_.Make<WhileStatement>(make_.Boolean(true), make_.Block(std::move(body)))});
    }
    const Statement* If(const Expression* condition, Nodes<Statement> then) const {
        return make_.Make<IfStatement>(condition, make_.Block(std::move(then)));
    }
    const Statement* Set(const std::string& field, const Expression* value) const {
        return make_.Assign(make_.Name(field), value);
    }
    const Statement* Call(const char* method, Nodes<Expression> arguments) const {
        return make_.Do(BuilderCall(make_, method, std::move(arguments)));
    }
    const Expression* IsSet(const std::string& field) const {
        return make_.Make<BinaryExpression>(BinaryOperator::NotEqual, make_.Name(field), make_.Null());
    }
    const Expression* This() const { return make_.Make<ThisExpression>(); }
    const Expression* Text(const std::string& name) const {
        const std::u16string value(name.begin(), name.end());
        return make_.Make<LiteralExpression>(LiteralKind::String, value, u'"' + value + u'"');
    }
    const TypeRef* ExceptionType() const {
        return make_.Make<NamedTypeRef>(std::vector<std::string>{"System", "Exception"});
    }
    // The exception type that a clause catches. Empty: every type.
    static std::string CaughtName(const TypeRef* type) {
        if (!type) return "";
        return type->As<NamedTypeRef>() ? type->As<NamedTypeRef>()->parts.back() : type->ToString();
    }

    AsyncLoweringContext& context_;
    Builder make_;
    std::vector<Nodes<Statement>> states_{1};
    int current_ = 0;
    std::vector<Loop> loops_;
    std::vector<Finally> finallies_;
    int handlerDepth_ = 0;  // how many records the generated code has pushed at this point
    bool dispatchLabelled_ = false;
};

}  // namespace

const BlockStatement* SplitIntoStates(AsyncLoweringContext& context, const Statement* body, const SourceLocation& at) {
    return StateSplitter(context, at).MoveNextBody(body);
}

}  // namespace game::scripting
