#include "game/scripting/binding/debug_instrumenter.h"

#include <algorithm>

#include "game/scripting/binding/builder.h"

namespace game::scripting {
namespace {

bool CanInstrument(const Statement* body) {
    return !AnyStatement(body, [](const Statement* s) {
        return s->As<LabeledStatement>() || s->As<GotoStatement>() || s->As<YieldStatement>();
    });
}

bool CanFault(const Statement* statement) {
    if (auto* exit = statement->As<ReturnStatement>()) return exit->value;
    return !statement->As<BreakStatement>() && !statement->As<ContinueStatement>();
}

std::string CatchTypeName(const TypeRef* type) {
    auto* named = type ? type->As<NamedTypeRef>() : nullptr;
    return named ? named->parts.back() : "*";
}

const Statement* InstrumentStatement(SyntaxArena& arena, const Statement* statement, const std::string& handled) {
    const Statement* inner = RewriteStatements(arena, statement, [&](const Statement* child) {
        if (auto* loop = statement->As<ForStatement>(); loop && child == loop->initializer) return child;
        if (auto* use = statement->As<UsingStatement>(); use && child == use->resource) return child;
        auto* attempt = statement->As<TryStatement>();
        if (!attempt || child != attempt->body) return InstrumentStatement(arena, child, handled);

        std::string inside = handled;
        for (const CatchClause& clause : attempt->catches)
            inside += (inside.empty() ? "" : "|") + CatchTypeName(clause.exceptionType);
        return InstrumentStatement(arena, child, inside);
    });
    if (statement->As<BlockStatement>() || statement->As<StatementGroup>()) return inner;
    return arena.Make<DebugStepStatement>(statement->location, inner, handled, CanFault(statement));
}

const MethodDeclaration* InstrumentMethod(SyntaxArena& arena, const MethodDeclaration* method,
                                          const std::optional<std::string>& typeName) {
    if (method->isLoweredStub) return method;
    MethodDeclaration* instrumented = arena.Keep(*method);
    instrumented->body = DebugInstrumenter::InstrumentBody(arena, method->body, method->name, typeName);
    return instrumented;
}

template <class Type> const Type* InstrumentType(SyntaxArena& arena, Type type) {
    for (const MemberDeclaration*& member : type.members)
        if (auto* method = member->As<MethodDeclaration>()) member = InstrumentMethod(arena, method, type.name);
    return arena.Keep(std::move(type));
}

const SyntaxNode* InstrumentDeclaration(SyntaxArena& arena, const SyntaxNode* member) {
    if (auto* method = member->As<MethodDeclaration>()) return InstrumentMethod(arena, method, std::nullopt);
    if (auto* type = member->As<ClassDeclaration>(); type && !type->isStateMachine) return InstrumentType(arena, *type);
    if (auto* type = member->As<StructDeclaration>()) return InstrumentType(arena, *type);
    return member;
}

}  // namespace

const CompilationUnit* DebugInstrumenter::Rewrite(SyntaxArena& arena, const CompilationUnit* unit) {
    const bool stepsMain = std::ranges::all_of(unit->members, [](const SyntaxNode* member) {
        return !member->IsStatement() || CanInstrument(static_cast<const Statement*>(member));
    });
    CompilationUnit* result = arena.Keep(*unit);
    for (const SyntaxNode*& member : result->members) {
        if (!member->IsStatement()) member = InstrumentDeclaration(arena, member);
        else if (stepsMain) member = InstrumentStatement(arena, static_cast<const Statement*>(member), "");
    }
    const auto first = std::ranges::find_if(result->members, &SyntaxNode::IsStatement);
    if (stepsMain && first != result->members.end())
        result->members.insert(first, arena.Make<DebugEnterStatement>((*first)->location, "<main>"));
    return result;
}

const BlockStatement* DebugInstrumenter::InstrumentBody(SyntaxArena& arena, const BlockStatement* body,
                                                        const std::string& methodName,
                                                        const std::optional<std::string>& typeName) {
    if (!body || !CanInstrument(body)) return body;
    Nodes<Statement> steps{arena.Make<DebugEnterStatement>(body->location, methodName, typeName)};
    for (const Statement* statement : body->statements) steps.push_back(InstrumentStatement(arena, statement, ""));
    return arena.Make<BlockStatement>(body->location, std::move(steps));
}

}  // namespace game::scripting
