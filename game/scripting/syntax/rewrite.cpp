#include "game/scripting/syntax/rewrite.h"

#include "game/scripting/syntax/patterns.h"

namespace VYRGames::Scripting::Syntax {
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
    void Visit(VariableDeclarator& part) { All(part.Initializer); }
    void Visit(CatchClause& part) { All(part.Body); }
    void Visit(SwitchSection& part) { All(part.Labels, part.Statements); }
    void Visit(SwitchLabel& part) { All(part.Value, part.Pattern, part.Guard); }
    void Visit(SwitchExpressionArm& part) { All(part.Pattern, part.Guard, part.Result); }
    void Visit(ObjectInitializerMember& part) { All(part.Value); }
    void Visit(CollectionInitializerElement& part) { All(part.Arguments); }
    void Visit(InterpolationPart& part) { All(part.Expression); }
};

}  // namespace

const SyntaxNode* RewriteChildren(SyntaxArena& arena, const SyntaxNode* node, const Rewrite<SyntaxNode>& rewrite) {
    Children children{arena, rewrite};
    switch (node->Tag) {
        case NodeKind::BlockStatement: return children.Of(node, &BlockStatement::Statements);
        case NodeKind::StatementGroup: return children.Of(node, &StatementGroup::Statements);
        case NodeKind::ExpressionStatement: return children.Of(node, &ExpressionStatement::Expression);
        case NodeKind::LocalVariableDeclaration: return children.Of(node, &LocalVariableDeclaration::Declarators);
        case NodeKind::IfStatement:
            return children.Of(node, &IfStatement::Condition, &IfStatement::Then, &IfStatement::Else);
        case NodeKind::WhileStatement: return children.Of(node, &WhileStatement::Condition, &WhileStatement::Body);
        case NodeKind::DoWhileStatement: return children.Of(node, &DoWhileStatement::Body, &DoWhileStatement::Condition);
        case NodeKind::ForStatement:
            return children.Of(node, &ForStatement::Initializer, &ForStatement::Condition, &ForStatement::Updates,
                               &ForStatement::Body);
        case NodeKind::ForeachStatement: return children.Of(node, &ForeachStatement::Source, &ForeachStatement::Body);
        case NodeKind::ReturnStatement: return children.Of(node, &ReturnStatement::Value);
        case NodeKind::ThrowStatement: return children.Of(node, &ThrowStatement::Value);
        case NodeKind::TryStatement:
            return children.Of(node, &TryStatement::Body, &TryStatement::Catches, &TryStatement::Finally);
        case NodeKind::UsingStatement: return children.Of(node, &UsingStatement::Resource, &UsingStatement::Body);
        case NodeKind::SwitchStatement: return children.Of(node, &SwitchStatement::Switched, &SwitchStatement::Sections);
        case NodeKind::CheckedStatement: return children.Of(node, &CheckedStatement::Body);
        case NodeKind::YieldStatement: return children.Of(node, &YieldStatement::Value);
        case NodeKind::LabeledStatement: return children.Of(node, &LabeledStatement::Statement);
        case NodeKind::DebugStepStatement: return children.Of(node, &DebugStepStatement::Inner);
        case NodeKind::ParenthesizedExpression: return children.Of(node, &ParenthesizedExpression::Inner);
        case NodeKind::MemberAccessExpression: return children.Of(node, &MemberAccessExpression::Target);
        case NodeKind::IndexExpression: return children.Of(node, &IndexExpression::Target, &IndexExpression::Arguments);
        case NodeKind::InvocationExpression:
            return children.Of(node, &InvocationExpression::Target, &InvocationExpression::Arguments);
        case NodeKind::BinaryExpression: return children.Of(node, &BinaryExpression::Left, &BinaryExpression::Right);
        case NodeKind::UnaryExpression: return children.Of(node, &UnaryExpression::Operand);
        case NodeKind::AssignmentExpression:
            return children.Of(node, &AssignmentExpression::Target, &AssignmentExpression::Value);
        case NodeKind::ConditionalExpression:
            return children.Of(node, &ConditionalExpression::Condition, &ConditionalExpression::WhenTrue,
                               &ConditionalExpression::WhenFalse);
        case NodeKind::CastExpression: return children.Of(node, &CastExpression::Operand);
        case NodeKind::NewExpression:
            return children.Of(node, &NewExpression::Arguments, &NewExpression::ObjectInitializers,
                               &NewExpression::CollectionInitializers);
        case NodeKind::ArrayCreationExpression:
            return children.Of(node, &ArrayCreationExpression::SizeExpression, &ArrayCreationExpression::Initializer);
        case NodeKind::AnonymousObjectCreationExpression:
            return children.Of(node, &AnonymousObjectCreationExpression::Members);
        case NodeKind::TupleExpression: return children.Of(node, &TupleExpression::Elements);
        case NodeKind::InterpolatedStringExpression: return children.Of(node, &InterpolatedStringExpression::Parts);
        case NodeKind::RefArgumentExpression: return children.Of(node, &RefArgumentExpression::Inner);
        case NodeKind::IsExpression: return children.Of(node, &IsExpression::Operand, &IsExpression::Pattern);
        case NodeKind::AsExpression: return children.Of(node, &AsExpression::Operand);
        case NodeKind::AwaitExpression: return children.Of(node, &AwaitExpression::Operand);
        case NodeKind::CheckedExpression: return children.Of(node, &CheckedExpression::Operand);
        case NodeKind::SwitchExpression: return children.Of(node, &SwitchExpression::Operand, &SwitchExpression::Arms);
        case NodeKind::DebugOpExpression: return children.Of(node, &DebugOpExpression::Arguments);
        case NodeKind::ConstantPattern: return children.Of(node, &ConstantPattern::Constant);
        case NodeKind::NotPattern: return children.Of(node, &NotPattern::Inner);
        case NodeKind::BinaryPattern: return children.Of(node, &BinaryPattern::Left, &BinaryPattern::Right);
        case NodeKind::RelationalPattern: return children.Of(node, &RelationalPattern::Constant);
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

}  // namespace VYRGames::Scripting::Syntax
