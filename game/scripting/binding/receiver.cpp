#include "game/scripting/binding/receiver.h"

#include "game/scripting/binding/builder.h"

namespace VYRGames::Scripting::Binding {
namespace {

struct ScopeWalk {
    SyntaxArena& arena;
    NameSet shadowed;
    const ScopedRewrite& rewrite;
    std::vector<std::string> declared{};  // what the open scopes added to `shadowed`

    const SyntaxNode* Walk(const SyntaxNode* node) {
        if (const SyntaxNode* replaced = rewrite(node, shadowed)) return replaced;
        const size_t outer = declared.size();
        if (auto* declaration = node->As<LocalVariableDeclaration>())
            for (const VariableDeclarator& local : declaration->Declarators) Declare(local.Name);
        const SyntaxNode* result =
            RewriteChildren(arena, node, [&](const SyntaxNode* child) { return WalkChild(node, child); });

        if (auto* test = node->As<IsExpression>()) Declare(test->PatternName);
        if (auto* pattern = node->As<TypePattern>()) Declare(pattern->Name);
        if (auto* pattern = node->As<VarPattern>()) Declare(pattern->Name);
        if (node->As<BlockStatement>() || node->As<ForStatement>() || node->As<UsingStatement>() ||
            node->As<SwitchStatement>() || node->As<SwitchExpression>())
            CloseScope(outer);
        return result;
    }

    // The variable of a foreach or a catch is seen in its body only.
    const SyntaxNode* WalkChild(const SyntaxNode* parent, const SyntaxNode* child) {
        const size_t outer = declared.size();
        if (auto* loop = parent->As<ForeachStatement>(); loop && child == loop->Body) Declare(loop->VariableName);
        if (auto* attempt = parent->As<TryStatement>())
            for (const CatchClause& clause : attempt->Catches)
                if (child == clause.Body) Declare(clause.VariableName);
        const bool opened = declared.size() > outer;
        const SyntaxNode* result = Walk(child);
        if (opened) CloseScope(outer);
        return result;
    }

    void Declare(const std::optional<std::string>& name) {
        if (name && shadowed.insert(*name).second) declared.push_back(*name);
    }

    void CloseScope(size_t outer) {
        for (; declared.size() > outer; declared.pop_back()) shadowed.erase(declared.back());
    }
};

}  // namespace

NameSet CollectMemberNames(const ClassDeclaration& type) {
    NameSet names;
    for (const MemberDeclaration* member : type.Members) {
        if (auto* field = member->As<FieldDeclaration>())
            for (const VariableDeclarator& declarator : field->Declarators) names.insert(declarator.Name);
        if (auto* property = member->As<PropertyDeclaration>()) names.insert(property->Name);
        if (auto* method = member->As<MethodDeclaration>()) names.insert(method->Name);
    }
    return names;
}

const SyntaxNode* ThisRewriter(SyntaxArena& arena, const SyntaxNode* node, const std::string& receiver,
                               const std::string& owner) {
    const Builder make{arena, node->Location};
    if (node->As<ThisExpression>()) return make.Name(receiver);
    if (node->As<BaseExpression>()) return make.Make<BaseExpression>(make.Name(receiver), owner);
    return RewriteChildren(arena, node,
                           [&](const SyntaxNode* child) { return ThisRewriter(arena, child, receiver, owner); });
}

const SyntaxNode* ImplicitThisQualifier(SyntaxArena& arena, const SyntaxNode* node, const NameSet& members, NameSet shadowed,
                                        const std::string& receiver) {
    return RewriteInScope(arena, node, std::move(shadowed),
                          [&](const SyntaxNode* inner, const NameSet& locals) -> const SyntaxNode* {
                              auto* identifier = inner->As<IdentifierExpression>();
                              if (!identifier || !members.contains(identifier->Name) || locals.contains(identifier->Name))
                                  return nullptr;
                              const Builder make{arena, inner->Location};
                              return make.Member(make.Name(receiver), identifier->Name);
                          });
}

const SyntaxNode* RewriteInScope(SyntaxArena& arena, const SyntaxNode* node, NameSet locals, const ScopedRewrite& rewrite) {
    return ScopeWalk{arena, std::move(locals), rewrite}.Walk(node);
}

}  // namespace VYRGames::Scripting::Binding
