#include "game/scripting/binding/using_lowering.h"

#include <atomic>

#include "game/scripting/binding/builder.h"

namespace game::scripting {
namespace {

std::atomic<unsigned> resources;

const Statement* LowerStatement(SyntaxArena& arena, const Statement* statement) {
    auto* use = statement->As<UsingStatement>();
    if (!use)
        return RewriteStatements(arena, statement, [&](const Statement* child) { return LowerStatement(arena, child); });

    const Builder make{arena, use->location};
    const Statement* resource = use->resource;
    if (auto* unnamed = resource->As<ExpressionStatement>())
        resource = make.Declare(nullptr, "__res" + std::to_string(++resources), unnamed->expression);
    auto* declaration = resource->As<LocalVariableDeclaration>();
    if (!declaration || declaration->declarators.size() != 1) return use;

    const Expression* variable = make.Name(declaration->declarators.front().name);
    const Statement* disposal =
        make.Make<IfStatement>(make.Make<BinaryExpression>(BinaryOperator::NotEqual, variable, make.Null()),
                               make.Do(make.Call(variable, "Dispose")));
    const BlockStatement* body = make.AsBlock(LowerStatement(arena, use->body));
    return make.Block({declaration, make.Make<TryStatement>(body, std::vector<CatchClause>{}, make.Block({disposal}))});
}

template <class T> T WithBodyLowered(SyntaxArena& arena, T owner) {
    if (owner.body) owner.body = LowerStatement(arena, owner.body)->template As<BlockStatement>();
    return owner;
}

const MemberDeclaration* LowerMember(SyntaxArena& arena, const MemberDeclaration* member) {
    const auto withMembersLowered = [&](auto type) -> const MemberDeclaration* {
        for (const MemberDeclaration*& inner : type.members) inner = LowerMember(arena, inner);
        return arena.Keep(std::move(type));
    };
    if (auto* type = member->As<ClassDeclaration>()) return withMembersLowered(*type);
    if (auto* type = member->As<StructDeclaration>()) return withMembersLowered(*type);
    if (auto* method = member->As<MethodDeclaration>()) return arena.Keep(WithBodyLowered(arena, *method));
    if (auto* constructor = member->As<ConstructorDeclaration>()) return arena.Keep(WithBodyLowered(arena, *constructor));
    if (auto* property = member->As<PropertyDeclaration>()) {
        PropertyDeclaration* lowered = arena.Keep(*property);
        for (AccessorDeclaration& accessor : lowered->accessors) accessor = WithBodyLowered(arena, accessor);
        return lowered;
    }
    return member;
}

}  // namespace

const Statement* UsingLowering::Lower(SyntaxArena& arena, const Statement* statement) {
    return LowerStatement(arena, statement);
}

const CompilationUnit* UsingLowering::Lower(SyntaxArena& arena, const CompilationUnit* unit) {
    CompilationUnit* lowered = arena.Keep(*unit);
    for (const SyntaxNode*& member : lowered->members) {
        if (member->IsStatement()) member = LowerStatement(arena, static_cast<const Statement*>(member));
        else member = LowerMember(arena, static_cast<const MemberDeclaration*>(member));
    }
    return lowered;
}

}  // namespace game::scripting
