#pragma once

#include "game/scripting/syntax/declarations.h"
#include "game/scripting/syntax/patterns.h"
#include "game/scripting/syntax/rewrite.h"
#include "game/scripting/syntax/types.h"

namespace game::scripting {

// Shorthand for the code that passes generate, all of it at one place in the script.
struct Builder {
    SyntaxArena& arena;
    SourceLocation at;

    template <class T, class... Fields> T* Make(Fields&&... fields) const {
        return arena.Make<T>(at, std::forward<Fields>(fields)...);
    }

    const Expression* Name(std::string name) const { return Make<IdentifierExpression>(std::move(name)); }
    const Expression* Null() const { return Make<LiteralExpression>(LiteralKind::Null, LiteralValue{}, u"null"); }
    const Expression* Boolean(bool value) const {
        return Make<LiteralExpression>(LiteralKind::Boolean, value, value ? u"true" : u"false");
    }
    const Expression* Integer(int64_t value) const {
        const std::string text = std::to_string(value);
        return Make<LiteralExpression>(LiteralKind::Integer, value, std::u16string(text.begin(), text.end()));
    }
    const Expression* Member(const Expression* target, std::string name) const {
        return Make<MemberAccessExpression>(target, std::move(name), false);
    }
    const Expression* Call(const Expression* target, std::string method, Nodes<Expression> arguments = {}) const {
        return Make<InvocationExpression>(Member(target, std::move(method)), Nodes<TypeRef>{}, std::move(arguments));
    }

    const Statement* Do(const Expression* effect) const { return Make<ExpressionStatement>(effect); }
    const Statement* Assign(const Expression* target, const Expression* value) const {
        return Do(Make<AssignmentExpression>(AssignmentOperator::Assign, target, value));
    }
    const Statement* Declare(const TypeRef* type, std::string name, const Expression* value) const {
        return Make<LocalVariableDeclaration>(type, std::vector<VariableDeclarator>{{std::move(name), value, at}});
    }
    const Statement* Return(const Expression* value) const { return Make<ReturnStatement>(value); }
    const Statement* Goto(std::string label) const { return Make<GotoStatement>(std::move(label)); }
    const Statement* Label(std::string label) const { return Make<LabeledStatement>(std::move(label), Block({})); }
    const BlockStatement* Block(Nodes<Statement> statements) const { return Make<BlockStatement>(std::move(statements)); }
    const BlockStatement* AsBlock(const Statement* statement) const {
        auto* block = statement->As<BlockStatement>();
        return block ? block : Block({statement});
    }
};

}  // namespace game::scripting
