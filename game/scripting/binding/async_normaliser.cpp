#include "game/scripting/binding/async_normaliser.h"

#include "game/scripting/binding/using_lowering.h"

namespace game::scripting {
namespace {

using Prelude = Nodes<Statement>;

const Expression* Not(const Builder& make, const Expression* value) {
    return make.Make<UnaryExpression>(UnaryOperator::LogicalNot, value);
}
const Statement* BreakUnless(const Builder& make, const Expression* value) {
    return make.Make<IfStatement>(Not(make, value), make.Make<BreakStatement>());
}

// `tail` is the part of a loop that a continue must not skip. If the body has a continue, the tail stands at the beginning
// of each round but the first.
const Statement* WhileWithTail(AsyncLoweringContext& context, const Builder& make, const Expression* condition,
                               const Statement* body, Nodes<Statement> tail) {
    if (!AnyStatement(body, [](const Statement* s) { return s->As<ContinueStatement>() != nullptr; })) {
        tail.insert(tail.begin(), body);
        return make.Make<WhileStatement>(condition, make.Block(std::move(tail)));
    }
    const std::string again = context.NewTemp();
    const Statement* round =
        make.Block({make.Make<IfStatement>(make.Name(again), make.Block(std::move(tail))),
                    make.Assign(make.Name(again), make.Boolean(true)), BreakUnless(make, condition), body});
    return make.Block(
        {make.Declare(nullptr, again, make.Boolean(false)), make.Make<WhileStatement>(make.Boolean(true), round)});
}

const Statement* LoopDesugarer(AsyncLoweringContext& context, const Statement* statement) {
    const Builder make{context.arena, statement->location};
    const auto desugar = [&](const Statement* child) { return LoopDesugarer(context, child); };
    if (auto* loop = statement->As<DoWhileStatement>())
        return WhileWithTail(context, make, make.Boolean(true), desugar(loop->body), {BreakUnless(make, loop->condition)});
    if (auto* loop = statement->As<ForStatement>()) {
        Nodes<Statement> updates;
        for (const Expression* update : loop->updates) updates.push_back(make.Do(update));
        const Statement* rounds = WhileWithTail(context, make, loop->condition ? loop->condition : make.Boolean(true),
                                                desugar(loop->body), std::move(updates));
        return loop->initializer ? make.Block({loop->initializer, rounds}) : rounds;
    }
    if (auto* loop = statement->As<ForeachStatement>()) {
        const std::string name = "__e" + std::to_string(context.enumeratorCounter++);
        const Statement* element =
            make.Declare(loop->elementType, loop->variableName, make.Member(make.Name(name), "Current"));
        return make.Block(
            {make.Declare(nullptr, name, make.Call(loop->source, "GetEnumerator")),
             make.Make<WhileStatement>(make.Call(make.Name(name), "MoveNext"), make.Block({element, desugar(loop->body)}))});
    }
    return RewriteStatements(context.arena, statement, desugar);
}

// A catch body will run outside its try, where a bare throw means nothing.
const Statement* RethrowRewriter(AsyncLoweringContext& context, const Statement* statement, const std::string& caught) {
    const Builder make{context.arena, statement->location};
    if (auto* again = statement->As<ThrowStatement>(); again && !again->value && !caught.empty())
        return make.Make<ThrowStatement>(make.Name(caught));
    if (!statement->As<TryStatement>())
        return RewriteStatements(context.arena, statement,
                                 [&](const Statement* child) { return RethrowRewriter(context, child, caught); });

    TryStatement* attempt = context.arena.Keep(*statement->As<TryStatement>());
    attempt->body = make.AsBlock(RethrowRewriter(context, attempt->body, caught));
    for (CatchClause& clause : attempt->catches) {
        if (!clause.variableName) clause.variableName = context.NewCatchVariable();
        clause.body = make.AsBlock(RethrowRewriter(context, clause.body, *clause.variableName));
    }
    if (attempt->finally) attempt->finally = make.AsBlock(RethrowRewriter(context, attempt->finally, caught));
    return attempt;
}

// The name may be that of a type or a namespace, which no variable can hold.
bool IsDottedName(const Expression* value) {
    auto* access = value->As<MemberAccessExpression>();
    return access ? IsDottedName(access->target) : value->As<IdentifierExpression>() != nullptr;
}

// Moves awaits out of expressions, into a prelude of statements. What stands left of an await is computed before it.
struct AwaitSpiller {
    AsyncLoweringContext& context;

    const Statement* Rewrite(const Statement* statement) {
        if (!AwaitFinder(statement)) return statement;
        if (statement->As<SwitchStatement>()) return Refuse(statement, "a switch statement");
        if (statement->As<LabeledStatement>()) return Refuse(statement, "a labeled statement");
        if (statement->As<CheckedStatement>()) return Refuse(statement, "a checked block");
        if (statement->As<UsingStatement>()) return Refuse(statement, "a using with several resources");

        const Builder make{context.arena, statement->location};
        Prelude out;
        if (auto* declaration = statement->As<LocalVariableDeclaration>()) {
            for (const VariableDeclarator& local : declaration->declarators)
                out.push_back(make.Declare(declaration->declaredType, local.name, SpillBelowAwait(local.initializer, out)));
        } else if (auto* effect = statement->As<ExpressionStatement>()) {
            out.push_back(make.Do(SpillBelowAwait(effect->expression, out)));
        } else if (auto* loop = statement->As<WhileStatement>(); loop && AwaitFinder(loop->condition)) {
            out.push_back(BreakUnless(make, Store(Spill(loop->condition, out), out)));
            out.push_back(Rewrite(loop->body));
            return make.Make<WhileStatement>(make.Boolean(true), make.Block(std::move(out)));
        } else {
            out.push_back(static_cast<const Statement*>(
                RewriteChildren(context.arena, statement, [&](const SyntaxNode* child) -> const SyntaxNode* {
                    if (child->IsStatement()) return Rewrite(static_cast<const Statement*>(child));
                    return Spill(static_cast<const Expression*>(child), out);
                })));
        }
        return out.size() == 1 ? out.front() : make.Make<StatementGroup>(std::move(out));
    }

    const Expression* SpillBelowAwait(const Expression* value, Prelude& out) {
        return value && value->As<AwaitExpression>() ? SpillOperands(value, out) : Spill(value, out);
    }

    const Expression* Spill(const Expression* value, Prelude& out) {
        if (!AwaitFinder(value)) return value;
        if (value->As<AwaitExpression>()) return Store(SpillOperands(value, out), out);
        if (value->As<SwitchExpression>()) return Refuse(value, "a switch expression");
        if (auto* test = value->As<IsExpression>(); test && AwaitFinder(test->pattern)) return Refuse(value, "a pattern");
        if (auto* assignment = value->As<AssignmentExpression>()) return SpillAssignment(*assignment, out);
        if (auto* choice = value->As<ConditionalExpression>();
            choice && (AwaitFinder(choice->whenTrue) || AwaitFinder(choice->whenFalse)))
            return Branch(Spill(choice->condition, out), choice->whenTrue, choice->whenFalse, out);
        if (auto* binary = value->As<BinaryExpression>(); binary && AwaitFinder(binary->right)) {
            const Builder make{context.arena, value->location};
            if (binary->op == BinaryOperator::LogicalAnd)
                return Branch(Spill(binary->left, out), binary->right, make.Boolean(false), out);
            if (binary->op == BinaryOperator::LogicalOr)
                return Branch(Spill(binary->left, out), make.Boolean(true), binary->right, out);
            if (binary->op == BinaryOperator::NullCoalescing) {
                const Expression* left = Store(Spill(binary->left, out), out);
                return Branch(make.Make<BinaryExpression>(BinaryOperator::NotEqual, left, make.Null()), left, binary->right,
                              out);
            }
        }
        return SpillOperands(value, out);
    }

    const Expression* SpillOperands(const Expression* value, Prelude& out) {
        int awaitsToCome = 0;
        RewriteChildren(context.arena, value, [&](const SyntaxNode* child) {
            awaitsToCome += AwaitFinder(child);
            return child;
        });
        return static_cast<const Expression*>(
            RewriteChildren(context.arena, value, [&](const SyntaxNode* child) -> const SyntaxNode* {
                if (awaitsToCome == 0) return child;
                awaitsToCome -= AwaitFinder(child);
                const Expression* spilled = Spill(static_cast<const Expression*>(child), out);
                if (awaitsToCome == 0) return spilled;
                auto* call = value->As<InvocationExpression>();
                return call && child == call->target && spilled->As<MemberAccessExpression>() ? HoldParts(spilled, out)
                                                                                              : Hold(spilled, out);
            }));
    }

    const Expression* SpillAssignment(const AssignmentExpression& assignment, Prelude& out) {
        using enum BinaryOperator;
        constexpr BinaryOperator compound[] = {Add,       Subtract,   Multiply,  Divide,     Modulo,        BitwiseAnd,
                                               BitwiseOr, BitwiseXor, LeftShift, RightShift, NullCoalescing};
        if (!AwaitFinder(assignment.value)) return SpillOperands(&assignment, out);
        const Builder make{context.arena, assignment.location};
        const Expression* target = HoldParts(Spill(assignment.target, out), out);
        const Expression* value = assignment.value;
        if (assignment.op != AssignmentOperator::Assign)
            value = make.Make<BinaryExpression>(compound[int(assignment.op) - 1], target, value);
        return make.Make<AssignmentExpression>(AssignmentOperator::Assign, target, Spill(value, out));
    }

    // Sees to it that only the awaits of the branch that is taken run.
    const Expression* Branch(const Expression* condition, const Expression* whenTrue, const Expression* whenFalse,
                             Prelude& out) {
        const Builder make{context.arena, condition->location};
        const std::string result = context.NewTemp();
        Prelude yes, no;
        yes.push_back(make.Assign(make.Name(result), Spill(whenTrue, yes)));
        no.push_back(make.Assign(make.Name(result), Spill(whenFalse, no)));
        out.insert(out.end(), {make.Declare(nullptr, result, nullptr),
                               make.Make<IfStatement>(condition, make.Block(yes), make.Block(no))});
        return make.Name(result);
    }

    // Works out the parts of a place or a method's receiver beforehand: a[i()] becomes a[t].
    const Expression* HoldParts(const Expression* place, Prelude& out) {
        if (IsDottedName(place) || (!place->As<MemberAccessExpression>() && !place->As<IndexExpression>())) return place;
        return static_cast<const Expression*>(RewriteChildren(
            context.arena, place, [&](const SyntaxNode* part) { return Hold(static_cast<const Expression*>(part), out); }));
    }

    const Expression* Hold(const Expression* value, Prelude& out) {
        if (auto* reference = value->As<RefArgumentExpression>())
            return context.arena.Make<RefArgumentExpression>(value->location, reference->isOut,
                                                             HoldParts(reference->inner, out));
        const bool simple = value->As<IdentifierExpression>() || value->As<LiteralExpression>() ||
                            value->As<ThisExpression>() || value->As<BaseExpression>() || value->As<LambdaExpression>();
        return simple ? value : Store(value, out);
    }

    const Expression* Store(const Expression* value, Prelude& out) {
        const Builder make{context.arena, value->location};
        const std::string name = context.NewTemp();
        out.push_back(make.Declare(nullptr, name, value));
        return make.Name(name);
    }

    template <class T> const T* Refuse(const T* node, const std::string& construct) {
        context.ReportError("VYR0121", "await is not supported inside " + construct, node->location);
        return node;
    }
};

}  // namespace

bool AwaitFinder(const SyntaxNode* node) {
    if (!node) return false;
    bool found = node->As<AwaitExpression>();
    SyntaxArena unused;
    RewriteChildren(unused, node, [&](const SyntaxNode* child) {
        found = found || AwaitFinder(child);
        return child;
    });
    return found;
}

const Statement* NormaliseAsyncBody(AsyncLoweringContext& context, const Statement* body) {
    body = LoopDesugarer(context, UsingLowering::Lower(context.arena, body));  // the body of a lambda still has its usings
    return AwaitSpiller{context}.Rewrite(RethrowRewriter(context, body, ""));
}

}  // namespace game::scripting
