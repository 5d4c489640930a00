#include "game/scripting/host/declared_fields.h"

#include <algorithm>

#include "game/scripting/lexing/lexer.h"
#include "game/scripting/parsing/parser.h"

namespace game {

using namespace scripting;
using scripting::Token;
using enum scripting::TokenKind;

DeclaredFields::DeclaredFields(std::string_view source) : text(ToUtf16(source)) {
    scripting::Parser parser(text, "<script>", arena_);
    const CompilationUnit* const unit = parser.ParseCompilationUnit();
    if (std::ranges::count(parser.Diagnostics(), DiagnosticSeverity::Error, &ScriptDiagnostic::severity)) return;

    const std::vector<Token> tokens = scripting::Lexer(text).Lex();
    const auto tokenAt = [&](const SourceLocation& at) {
        return std::ranges::lower_bound(tokens, at.offset, {}, &Token::start);
    };
    const auto add = [&](const FieldDeclaration& field, const VariableDeclarator& declarator) {
        Field added{declarator, field.declaredType->ToString(), (field.modifiers & Modifiers::Public) != Modifiers::None, 0,
                    0};
        if (declarator.initializer) {
            auto token = std::ranges::find(tokenAt(declarator.location), tokens.end(), Equals, &Token::kind);
            added.equalsAt = token->start;
            for (int depth = 0; token->kind != EndOfFile && (depth || (token->kind != Comma && token->kind != Semicolon));
                 ++token)
                if (token->kind == OpenParen || token->kind == OpenBracket || token->kind == OpenBrace) depth++;
                else if (token->kind == CloseParen || token->kind == CloseBracket || token->kind == CloseBrace) depth--;
            added.endAt = token->start;
        }
        all.push_back(std::move(added));
    };
    for (const SyntaxNode* node : unit->members)
        if (const auto* type = node->As<ClassDeclaration>())
            for (const MemberDeclaration* member : type->members)
                if (const auto* field = member->As<FieldDeclaration>();
                    field &&
                    (field->modifiers & (Modifiers::Static | Modifiers::Readonly | Modifiers::Const)) == Modifiers::None)
                    for (const VariableDeclarator& declarator : field->declarators) add(*field, declarator);
}

}  // namespace game
