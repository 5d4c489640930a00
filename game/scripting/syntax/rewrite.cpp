#include "game/scripting/syntax/rewrite.h"

#include "game/scripting/syntax/patterns.h"

namespace game::scripting {
namespace {

struct Children {
    SyntaxArena& arena;
    const Rewrite<SyntaxNode>& rewrite;
    bool changed = false;

    template <class T, class... Fields> const SyntaxNode* Of(const SyntaxNode* node, Fields T::*... fields) {
        T copy = *node->As<T>();
        All(copy.*fields...);
        return changed ? arena.Keep(std::move(copy)) : node;
    }

    template <class... Fields> void All(Fields&... fields) { (Visit(fields), ...); }

    template <class T> void Visit(const T*& child) {
        if (!child) return;
        const SyntaxNode* result = rewrite(child);
        changed |= result != child;
        child = static_cast<const T*>(result);
    }
    template <class T> void Visit(std::vector<T>& items) {
        for (T& item : items) Visit(item);
    }
    template <class T> void Visit(std::optional<T>& item) {
        if (item) Visit(*item);
    }
    void Visit(VariableDeclarator& part) { All(part.initializer); }
    void Visit(CatchClause& part) { All(part.body); }
    void Visit(SwitchSection& part) { All(part.labels, part.statements); }
    void Visit(SwitchLabel& part) { All(part.value, part.pattern, part.guard); }
    void Visit(SwitchExpressionArm& part) { All(part.pattern, part.guard, part.result); }
    void Visit(ObjectInitializerMember& part) { All(part.value); }
    void Visit(CollectionInitializerElement& part) { All(part.arguments); }
    void Visit(InterpolationPart& part) { All(part.expression); }
};

}  // namespace

const SyntaxNode* RewriteChildren(SyntaxArena& arena, const SyntaxNode* node, const Rewrite<SyntaxNode>& rewrite) {
    Children children{arena, rewrite};
    switch (node->tag) {
        case NodeKind::BlockStatement: return children.Of(node, &BlockStatement::statements);
        case NodeKind::StatementGroup: return children.Of(node, &StatementGroup::statements);
        case NodeKind::ExpressionStatement: return children.Of(node, &ExpressionStatement::expression);
        case NodeKind::LocalVariableDeclaration: return children.Of(node, &LocalVariableDeclaration::declarators);
        case NodeKind::IfStatement:
            return children.Of(node, &IfStatement::condition, &IfStatement::then, &IfStatement::otherwise);
        case NodeKind::WhileStatement: return children.Of(node, &WhileStatement::condition, &WhileStatement::body);
        case NodeKind::DoWhileStatement: return children.Of(node, &DoWhileStatement::body, &DoWhileStatement::condition);
        case NodeKind::ForStatement:
            return children.Of(node, &ForStatement::initializer, &ForStatement::condition, &ForStatement::updates,
                               &ForStatement::body);
        case NodeKind::ForeachStatement: return children.Of(node, &ForeachStatement::source, &ForeachStatement::body);
        case NodeKind::ReturnStatement: return children.Of(node, &ReturnStatement::value);
        case NodeKind::ThrowStatement: return children.Of(node, &ThrowStatement::value);
        case NodeKind::TryStatement:
            return children.Of(node, &TryStatement::body, &TryStatement::catches, &TryStatement::finally);
        case NodeKind::UsingStatement: return children.Of(node, &UsingStatement::resource, &UsingStatement::body);
        case NodeKind::SwitchStatement: return children.Of(node, &SwitchStatement::switched, &SwitchStatement::sections);
        case NodeKind::CheckedStatement: return children.Of(node, &CheckedStatement::body);
        case NodeKind::YieldStatement: return children.Of(node, &YieldStatement::value);
        case NodeKind::LabeledStatement: return children.Of(node, &LabeledStatement::statement);
        case NodeKind::DebugStepStatement: return children.Of(node, &DebugStepStatement::inner);
        case NodeKind::ParenthesizedExpression: return children.Of(node, &ParenthesizedExpression::inner);
        case NodeKind::MemberAccessExpression: return children.Of(node, &MemberAccessExpression::target);
        case NodeKind::IndexExpression: return children.Of(node, &IndexExpression::target, &IndexExpression::arguments);
        case NodeKind::InvocationExpression:
            return children.Of(node, &InvocationExpression::target, &InvocationExpression::arguments);
        case NodeKind::BinaryExpression: return children.Of(node, &BinaryExpression::left, &BinaryExpression::right);
        case NodeKind::UnaryExpression: return children.Of(node, &UnaryExpression::operand);
        case NodeKind::AssignmentExpression:
            return children.Of(node, &AssignmentExpression::target, &AssignmentExpression::value);
        case NodeKind::ConditionalExpression:
            return children.Of(node, &ConditionalExpression::condition, &ConditionalExpression::whenTrue,
                               &ConditionalExpression::whenFalse);
        case NodeKind::CastExpression: return children.Of(node, &CastExpression::operand);
        case NodeKind::NewExpression:
            return children.Of(node, &NewExpression::arguments, &NewExpression::objectInitializers,
                               &NewExpression::collectionInitializers);
        case NodeKind::ArrayCreationExpression:
            return children.Of(node, &ArrayCreationExpression::sizeExpression, &ArrayCreationExpression::initializer);
        case NodeKind::AnonymousObjectCreationExpression:
            return children.Of(node, &AnonymousObjectCreationExpression::members);
        case NodeKind::TupleExpression: return children.Of(node, &TupleExpression::elements);
        case NodeKind::InterpolatedStringExpression: return children.Of(node, &InterpolatedStringExpression::parts);
        case NodeKind::RefArgumentExpression: return children.Of(node, &RefArgumentExpression::inner);
        case NodeKind::IsExpression: return children.Of(node, &IsExpression::operand, &IsExpression::pattern);
        case NodeKind::AsExpression: return children.Of(node, &AsExpression::operand);
        case NodeKind::AwaitExpression: return children.Of(node, &AwaitExpression::operand);
        case NodeKind::CheckedExpression: return children.Of(node, &CheckedExpression::operand);
        case NodeKind::SwitchExpression: return children.Of(node, &SwitchExpression::operand, &SwitchExpression::arms);
        case NodeKind::DebugOpExpression: return children.Of(node, &DebugOpExpression::arguments);
        case NodeKind::ConstantPattern: return children.Of(node, &ConstantPattern::constant);
        case NodeKind::NotPattern: return children.Of(node, &NotPattern::inner);
        case NodeKind::BinaryPattern: return children.Of(node, &BinaryPattern::left, &BinaryPattern::right);
        case NodeKind::RelationalPattern: return children.Of(node, &RelationalPattern::constant);
        default: return node;
    }
}

const Statement* RewriteStatements(SyntaxArena& arena, const Statement* statement, const Rewrite<Statement>& rewrite) {
    return static_cast<const Statement*>(
        RewriteChildren(arena, statement, [&](const SyntaxNode* child) -> const SyntaxNode* {
            return child->IsStatement() ? rewrite(static_cast<const Statement*>(child)) : child;
        }));
}

bool AnyStatement(const Statement* root, const std::function<bool(const Statement*)>& test) {
    bool found = test(root);
    SyntaxArena unused;
    RewriteStatements(unused, root, [&](const Statement* child) {
        found = found || AnyStatement(child, test);
        return child;
    });
    return found;
}

}  // namespace game::scripting
