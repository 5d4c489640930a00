#include "game/scripting/binding/iterator_lowering.h"

#include "game/scripting/binding/loop_flattener.h"
#include "game/scripting/binding/machine.h"
#include "game/scripting/binding/receiver.h"

namespace game::scripting {
namespace {

bool ContainsYield(const Statement* body) {
    return AnyStatement(body, [](const Statement* s) { return s->As<YieldStatement>() != nullptr; });
}

bool HasYieldInTryOrUsing(const Statement* body) {
    return AnyStatement(
        body, [](const Statement* s) { return (s->As<TryStatement>() || s->As<UsingStatement>()) && ContainsYield(s); });
}

// No jump resumes inside these, so they stay as they were written.
bool IsOpaque(const SyntaxNode* node) {
    return node->As<SwitchStatement>() || node->As<TryStatement>() || node->As<UsingStatement>();
}

const Statement* YieldListRewriter(SyntaxArena& arena, const Statement* statement) {
    auto* yield = statement->As<YieldStatement>();
    if (!yield)
        return RewriteStatements(arena, statement, [&](const Statement* child) { return YieldListRewriter(arena, child); });
    const Builder make{arena, yield->location};
    const Expression* list = make.Name("__yieldList");
    return yield->isBreak ? make.Return(list) : make.Do(make.Call(list, "Add", {yield->value}));
}

const BlockStatement* LowerToList(SyntaxArena& arena, const MethodDeclaration& method) {
    const Builder make{arena, method.location};
    const TypeRef* type = make.Make<NamedTypeRef>(std::vector<std::string>{"System", "Collections", "Generic", "List"},
                                                  Nodes<TypeRef>{make.Make<PredefinedTypeRef>("object")});
    return make.Block({make.Declare(type, "__yieldList", make.Make<NewExpression>(type)),
                       YieldListRewriter(arena, method.body), make.Return(make.Name("__yieldList"))});
}

// x++ as the whole of an expression becomes x = x + 1; not where its value is used, which would then be one too high.
const SyntaxNode* IncrementRewriter(SyntaxArena& arena, const SyntaxNode* node, bool valueUsed = true) {
    using enum UnaryOperator;
    if (node->IsStatement() && !IsOpaque(node)) {
        return RewriteChildren(arena, node, [&](const SyntaxNode* child) {
            auto* loop = node->As<ForStatement>();
            return IncrementRewriter(arena, child, loop ? child == loop->condition : !node->As<ExpressionStatement>());
        });
    }
    auto* step = node->As<UnaryExpression>();
    if (!step || step->op < PreIncrement || (step->op >= PostIncrement && valueUsed) ||
        !step->operand->As<IdentifierExpression>())
        return node;
    const Builder make{arena, step->location};
    const bool up = step->op == PreIncrement || step->op == PostIncrement;
    return make.Make<AssignmentExpression>(
        AssignmentOperator::Assign, step->operand,
        make.Make<BinaryExpression>(up ? BinaryOperator::Add : BinaryOperator::Subtract, step->operand, make.Integer(1)));
}

// Locals have become fields: their declarations only assign.
const Statement* LocalDeclarationRewriter(SyntaxArena& arena, const Statement* statement) {
    if (IsOpaque(statement)) return statement;
    auto* declaration = statement->As<LocalVariableDeclaration>();
    if (!declaration)
        return RewriteStatements(arena, statement,
                                 [&](const Statement* child) { return LocalDeclarationRewriter(arena, child); });
    Nodes<Statement> assignments;
    for (const VariableDeclarator& local : declaration->declarators) {
        const Builder make{arena, local.location};
        if (local.initializer) assignments.push_back(make.Assign(make.Name(local.name), local.initializer));
    }
    return assignments.size() == 1 ? assignments.front()
                                   : arena.Make<BlockStatement>(statement->location, std::move(assignments));
}

const Statement* YieldStateRewriter(SyntaxArena& arena, const Statement* statement, int& yields) {
    if (IsOpaque(statement)) return statement;
    auto* yield = statement->As<YieldStatement>();
    if (!yield)
        return RewriteStatements(arena, statement,
                                 [&](const Statement* child) { return YieldStateRewriter(arena, child, yields); });
    const Builder make{arena, yield->location};
    if (yield->isBreak)
        return make.Block({make.Assign(make.Name("__pc"), make.Integer(-1)), make.Return(make.Boolean(false))});
    ++yields;
    return make.Block({make.Assign(make.Name("__current"), yield->value),
                       make.Assign(make.Name("__pc"), make.Integer(yields)), make.Return(make.Boolean(true)),
                       make.Label("__y" + std::to_string(yields))});
}

const BlockStatement* MoveNextBody(const Builder& make, const Statement* flat) {
    int yields = 0;
    auto* states = YieldStateRewriter(make.arena, LocalDeclarationRewriter(make.arena, flat), yields)->As<BlockStatement>();
    Nodes<Statement> body;
    for (int k = 1; k <= yields; ++k)
        body.push_back(
            make.Make<IfStatement>(make.Make<BinaryExpression>(BinaryOperator::Equal, make.Name("__pc"), make.Integer(k)),
                                   make.Goto("__y" + std::to_string(k))));
    body.insert(body.end(), states->statements.begin(), states->statements.end());
    body.push_back(make.Make<LabeledStatement>("__yend", make.Assign(make.Name("__pc"), make.Integer(-1))));
    body.push_back(make.Return(make.Boolean(false)));
    return make.Block(std::move(body));
}

struct UnitLowering {
    SyntaxArena& arena;
    Nodes<SyntaxNode> generated{};
    NameSet memberNames{};  // names of the members of the class that is being lowered
    bool changed = false;

    const ClassDeclaration* LowerIteratorsInClass(const ClassDeclaration* type) {
        memberNames = CollectMemberNames(*type);
        ClassDeclaration* lowered = arena.Keep(*type);
        for (const MemberDeclaration*& member : lowered->members)
            if (auto* method = member->As<MethodDeclaration>()) member = LowerIteratorMethod(method, type);
        return lowered;
    }

    const MethodDeclaration* LowerIteratorMethod(const MethodDeclaration* method, const ClassDeclaration* owner) {
        if (!method->body || !ContainsYield(method->body)) return method;
        MethodDeclaration* stub = arena.Keep(*method);
        stub->body = HasYieldInTryOrUsing(method->body) ? LowerToList(arena, *method) : LowerToStateMachine(*method, owner);
        stub->isLoweredStub = changed = true;
        return stub;
    }

    // Generates the state machine's class, and returns the body of the stub that starts it.
    const BlockStatement* LowerToStateMachine(const MethodDeclaration& method, const ClassDeclaration* owner) {
        const Builder make{arena, method.location};
        const std::string name =
            "__SM_Iter_" + (owner ? owner->name + "_" + method.name + "_" : "") + std::to_string(generated.size());
        StateMachine machine(make, name, owner ? owner->name : "");
        machine.AddField("__pc", machine.Predefined("int"));
        machine.AddField("__current", nullptr);
        Nodes<Statement> stub{
            make.Declare(nullptr, "__sm", make.Make<NewExpression>(make.Make<NamedTypeRef>(std::vector{name})))};
        const auto handOver = [&](const std::string& field, const TypeRef* type, const Expression* value) {
            machine.AddField(field, type);
            stub.push_back(make.Assign(make.Member(make.Name("__sm"), field), value));
        };

        const SyntaxNode* body = method.body;
        if (owner && !engine::Has(method.modifiers, Modifiers::Static)) {
            NameSet parameters;
            for (const Parameter& parameter : method.parameters) parameters.insert(parameter.name);
            body = ImplicitThisQualifier(arena, ThisRewriter(arena, body, "__this0", owner->name), memberNames,
                                         std::move(parameters), "__this0");
            handOver("__this0", nullptr, make.Make<ThisExpression>());
        }
        for (const Parameter& parameter : method.parameters)
            handOver(parameter.name, parameter.type, make.Name(parameter.name));
        stub.push_back(make.Return(make.Call(make.Name("ScriptIteratorFactory"), "Create", {make.Name("__sm")})));

        const Statement* flat = LoopFlattener(arena).Flatten(IncrementRewriter(arena, body)->As<BlockStatement>());
        machine.AddLocals(flat);
        machine.AddMethod("bool", "MoveNext", MoveNextBody(make, flat));
        machine.AddMethod("object", "get_Current", make.Block({make.Return(make.Name("__current"))}));
        generated.push_back(machine.Type());
        return make.Block(std::move(stub));
    }
};

}  // namespace

const CompilationUnit* IteratorLowering::Lower(SyntaxArena& arena, const CompilationUnit* unit) {
    UnitLowering lowering{arena};
    CompilationUnit lowered = *unit;
    for (const SyntaxNode*& member : lowered.members) {
        if (auto* type = member->As<ClassDeclaration>()) member = lowering.LowerIteratorsInClass(type);
        else if (auto* method = member->As<MethodDeclaration>()) member = lowering.LowerIteratorMethod(method, nullptr);
    }
    if (!lowering.changed) return unit;
    lowered.members.insert(lowered.members.end(), lowering.generated.begin(), lowering.generated.end());
    lowered.usings.push_back(
        arena.Make<UsingDirective>(unit->location, std::vector<std::string>{"VYRGames", "Scripting", "VirtualMachine"}));
    return arena.Keep(std::move(lowered));
}

}  // namespace game::scripting
