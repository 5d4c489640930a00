#pragma once

#include "game/scripting/syntax/node.h"

namespace VYRGames::Scripting::Syntax {

// Opens a scope. Without statements it is also the empty statement.
struct BlockStatement : Node<NodeKind::BlockStatement, Statement> {
    Nodes<Statement> Statements;
};

// Statements made from one piece of source; opens no scope.
struct StatementGroup : Node<NodeKind::StatementGroup, Statement> {
    Nodes<Statement> Statements;
};

struct ExpressionStatement : Node<NodeKind::ExpressionStatement, Statement> {
    const Syntax::Expression* Expression;
};

struct VariableDeclarator {
    std::string Name;
    const Expression* Initializer;  // may be null
    SourceLocation Location;
};

struct LocalVariableDeclaration : Node<NodeKind::LocalVariableDeclaration, Statement> {
    const TypeRef* DeclaredType;  // may be null: var
    std::vector<VariableDeclarator> Declarators;
};

struct IfStatement : Node<NodeKind::IfStatement, Statement> {
    const Expression* Condition;
    const Statement* Then;
    const Statement* Else;  // may be null
};

struct WhileStatement : Node<NodeKind::WhileStatement, Statement> {
    const Expression* Condition;
    const Statement* Body;
};

struct DoWhileStatement : Node<NodeKind::DoWhileStatement, Statement> {
    const Statement* Body;
    const Expression* Condition;
};

struct ForStatement : Node<NodeKind::ForStatement, Statement> {
    const Statement* Initializer;  // may be null
    const Expression* Condition;   // may be null
    Nodes<Expression> Updates;
    const Statement* Body;
};

struct ForeachStatement : Node<NodeKind::ForeachStatement, Statement> {
    const TypeRef* ElementType;  // may be null: var
    std::string VariableName;
    const Expression* Source;
    const Statement* Body;
};

struct ReturnStatement : Node<NodeKind::ReturnStatement, Statement> {
    const Expression* Value;  // may be null
};

struct BreakStatement : Node<NodeKind::BreakStatement, Statement> {};

struct ContinueStatement : Node<NodeKind::ContinueStatement, Statement> {};

struct ThrowStatement : Node<NodeKind::ThrowStatement, Statement> {
    const Expression* Value;  // may be null: throws the caught exception again
};

struct CatchClause {
    const TypeRef* ExceptionType;  // may be null: catches everything
    std::optional<std::string> VariableName;
    const BlockStatement* Body;
    SourceLocation Location;
};

struct TryStatement : Node<NodeKind::TryStatement, Statement> {
    const BlockStatement* Body;
    std::vector<CatchClause> Catches;
    const BlockStatement* Finally;  // may be null
};

struct UsingStatement : Node<NodeKind::UsingStatement, Statement> {
    const Statement* Resource;
    const Statement* Body;
};

// Has a value, or a pattern with or without a guard; the default label has neither.
struct SwitchLabel {
    const Expression* Value;
    const Syntax::Pattern* Pattern;
    const Expression* Guard;
    SourceLocation Location;
};

struct SwitchSection {
    std::vector<SwitchLabel> Labels;
    Nodes<Statement> Statements;
    SourceLocation Location;
};

struct SwitchStatement : Node<NodeKind::SwitchStatement, Statement> {
    const Expression* Switched;
    std::vector<SwitchSection> Sections;
};

struct CheckedStatement : Node<NodeKind::CheckedStatement, Statement> {
    bool IsChecked;
    const BlockStatement* Body;
};

struct YieldStatement : Node<NodeKind::YieldStatement, Statement> {
    bool IsBreak;
    const Expression* Value;  // may be null
};

struct LabeledStatement : Node<NodeKind::LabeledStatement, Statement> {
    std::string Label;
    const Syntax::Statement* Statement;
};

struct GotoStatement : Node<NodeKind::GotoStatement, Statement> {
    std::string Label;
};

// One step of the debugger. The parser makes none.
struct DebugStepStatement : Node<NodeKind::DebugStepStatement, Statement> {
    const Statement* Inner;
    std::string HandledExceptions;  // what the catch clauses around it take, joined with '|', '*' for any
    bool IsGuarded;                 // a fault inside is offered to the debugger

    const DebugStepStatement* WithInner(SyntaxArena& arena, const Statement* inner) const {
        return arena.Make<DebugStepStatement>(Location, inner, HandledExceptions, IsGuarded);
    }
};

// Tells the debugger that a method begins. The parser makes none.
struct DebugEnterStatement : Node<NodeKind::DebugEnterStatement, Statement> {
    std::string MethodName;
    std::optional<std::string> TypeName;
};

}  // namespace VYRGames::Scripting::Syntax
