#pragma once

#include "game/scripting/syntax/node.h"

namespace game::scripting {

// Opens a scope. Without statements it is also the empty statement.
struct BlockStatement : Node<NodeKind::BlockStatement, Statement> {
    Nodes<Statement> statements;
};

// Statements made from one piece of source; opens no scope.
struct StatementGroup : Node<NodeKind::StatementGroup, Statement> {
    Nodes<Statement> statements;
};

struct ExpressionStatement : Node<NodeKind::ExpressionStatement, Statement> {
    const scripting::Expression* expression;
};

struct VariableDeclarator {
    std::string name;
    const Expression* initializer;  // may be null
    SourceLocation location;
};

struct LocalVariableDeclaration : Node<NodeKind::LocalVariableDeclaration, Statement> {
    const TypeRef* declaredType;  // may be null: var
    std::vector<VariableDeclarator> declarators;
};

struct IfStatement : Node<NodeKind::IfStatement, Statement> {
    const Expression* condition;
    const Statement* then;
    const Statement* otherwise;  // may be null
};

struct WhileStatement : Node<NodeKind::WhileStatement, Statement> {
    const Expression* condition;
    const Statement* body;
};

struct DoWhileStatement : Node<NodeKind::DoWhileStatement, Statement> {
    const Statement* body;
    const Expression* condition;
};

struct ForStatement : Node<NodeKind::ForStatement, Statement> {
    const Statement* initializer;  // may be null
    const Expression* condition;   // may be null
    Nodes<Expression> updates;
    const Statement* body;
};

struct ForeachStatement : Node<NodeKind::ForeachStatement, Statement> {
    const TypeRef* elementType;  // may be null: var
    std::string variableName;
    const Expression* source;
    const Statement* body;
};

struct ReturnStatement : Node<NodeKind::ReturnStatement, Statement> {
    const Expression* value;  // may be null
};

struct BreakStatement : Node<NodeKind::BreakStatement, Statement> {};

struct ContinueStatement : Node<NodeKind::ContinueStatement, Statement> {};

struct ThrowStatement : Node<NodeKind::ThrowStatement, Statement> {
    const Expression* value;  // may be null: throws the caught exception again
};

struct CatchClause {
    const TypeRef* exceptionType;  // may be null: catches everything
    std::optional<std::string> variableName;
    const BlockStatement* body;
    SourceLocation location;
};

struct TryStatement : Node<NodeKind::TryStatement, Statement> {
    const BlockStatement* body;
    std::vector<CatchClause> catches;
    const BlockStatement* finally;  // may be null
};

struct UsingStatement : Node<NodeKind::UsingStatement, Statement> {
    const Statement* resource;
    const Statement* body;
};

// Has a value, or a pattern with or without a guard; the default label has neither.
struct SwitchLabel {
    const Expression* value;
    const scripting::Pattern* pattern;
    const Expression* guard;
    SourceLocation location;
};

struct SwitchSection {
    std::vector<SwitchLabel> labels;
    Nodes<Statement> statements;
    SourceLocation location;
};

struct SwitchStatement : Node<NodeKind::SwitchStatement, Statement> {
    const Expression* switched;
    std::vector<SwitchSection> sections;
};

struct CheckedStatement : Node<NodeKind::CheckedStatement, Statement> {
    bool isChecked;
    const BlockStatement* body;
};

struct YieldStatement : Node<NodeKind::YieldStatement, Statement> {
    bool isBreak;
    const Expression* value;  // may be null
};

struct LabeledStatement : Node<NodeKind::LabeledStatement, Statement> {
    std::string label;
    const scripting::Statement* statement;
};

struct GotoStatement : Node<NodeKind::GotoStatement, Statement> {
    std::string label;
};

// One step of the debugger. The parser never makes one.
struct DebugStepStatement : Node<NodeKind::DebugStepStatement, Statement> {
    const Statement* inner;
    std::string handledExceptions;  // what the catch clauses around it take, joined with '|', '*' for any
    bool isGuarded;                 // a fault inside is offered to the debugger
};

// Tells the debugger that a method begins. The parser makes none.
struct DebugEnterStatement : Node<NodeKind::DebugEnterStatement, Statement> {
    std::string methodName;
    std::optional<std::string> typeName;
};

}  // namespace game::scripting
