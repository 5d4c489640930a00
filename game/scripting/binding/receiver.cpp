#include "game/scripting/binding/receiver.h"

#include "game/scripting/binding/builder.h"

namespace game::scripting {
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
            for (const VariableDeclarator& local : declaration->declarators) Declare(local.name);
        const SyntaxNode* result =
            RewriteChildren(arena, node, [&](const SyntaxNode* child) { return WalkChild(node, child); });

        if (auto* test = node->As<IsExpression>()) Declare(test->patternName);
        if (auto* pattern = node->As<TypePattern>()) Declare(pattern->name);
        if (auto* pattern = node->As<VarPattern>()) Declare(pattern->name);
        if (node->As<BlockStatement>() || node->As<ForStatement>() || node->As<UsingStatement>() ||
            node->As<SwitchStatement>() || node->As<SwitchExpression>())
            CloseScope(outer);
        return result;
    }

    // The variable of a foreach or a catch is seen in its body only.
    const SyntaxNode* WalkChild(const SyntaxNode* parent, const SyntaxNode* child) {
        const size_t outer = declared.size();
        if (auto* loop = parent->As<ForeachStatement>(); loop && child == loop->body) Declare(loop->variableName);
        if (auto* attempt = parent->As<TryStatement>())
            for (const CatchClause& clause : attempt->catches)
                if (child == clause.body) Declare(clause.variableName);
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
    for (const MemberDeclaration* member : type.members) {
        if (auto* field = member->As<FieldDeclaration>())
            for (const VariableDeclarator& declarator : field->declarators) names.insert(declarator.name);
        if (auto* property = member->As<PropertyDeclaration>()) names.insert(property->name);
        if (auto* method = member->As<MethodDeclaration>()) names.insert(method->name);
    }
    return names;
}

const SyntaxNode* ThisRewriter(SyntaxArena& arena, const SyntaxNode* node, const std::string& receiver,
                               const std::string& owner) {
    const Builder make{arena, node->location};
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
                              if (!identifier || !members.contains(identifier->name) || locals.contains(identifier->name))
                                  return nullptr;
                              const Builder make{arena, inner->location};
                              return make.Member(make.Name(receiver), identifier->name);
                          });
}

const SyntaxNode* RewriteInScope(SyntaxArena& arena, const SyntaxNode* node, NameSet locals, const ScopedRewrite& rewrite) {
    return ScopeWalk{arena, std::move(locals), rewrite}.Walk(node);
}

}  // namespace game::scripting
