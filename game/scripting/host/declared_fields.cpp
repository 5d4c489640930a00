#include "game/scripting/host/declared_fields.h"

#include <algorithm>

#include "game/scripting/lexing/lexer.h"
#include "game/scripting/parsing/parser.h"

namespace VYRGames::Scripting::Modding {

using namespace Syntax;
using Lexing::Token;
using enum Lexing::TokenKind;

DeclaredFields::DeclaredFields(std::string_view source) : text(ToUtf16(source)) {
    Parsing::Parser parser(text, "<script>", arena_);
    const CompilationUnit* const unit = parser.ParseCompilationUnit();
    if (std::ranges::count(parser.Diagnostics(), DiagnosticSeverity::Error, &ScriptDiagnostic::Severity)) return;

    const std::vector<Token> tokens = Lexing::Lexer(text).Lex();
    const auto tokenAt = [&](const SourceLocation& at) {
        return std::ranges::lower_bound(tokens, at.Offset, {}, &Token::Start);
    };
    const auto add = [&](const FieldDeclaration& field, const VariableDeclarator& declarator) {
        Field added{declarator, field.DeclaredType->ToString(), (field.Modifiers & Modifiers::Public) != Modifiers::None, 0,
                    0};
        if (declarator.Initializer) {
            auto token = std::ranges::find(tokenAt(declarator.Location), tokens.end(), Equals, &Token::Kind);
            added.equalsAt = token->Start;
            for (int depth = 0; token->Kind != EndOfFile && (depth || (token->Kind != Comma && token->Kind != Semicolon));
                 ++token)
                if (token->Kind == OpenParen || token->Kind == OpenBracket || token->Kind == OpenBrace) depth++;
                else if (token->Kind == CloseParen || token->Kind == CloseBracket || token->Kind == CloseBrace) depth--;
            added.endAt = token->Start;
        }
        all.push_back(std::move(added));
    };
    for (const SyntaxNode* node : unit->Members)
        if (const auto* type = node->As<ClassDeclaration>())
            for (const MemberDeclaration* member : type->Members)
                if (const auto* field = member->As<FieldDeclaration>();
                    field &&
                    (field->Modifiers & (Modifiers::Static | Modifiers::Readonly | Modifiers::Const)) == Modifiers::None)
                    for (const VariableDeclarator& declarator : field->Declarators) add(*field, declarator);
}

}  // namespace VYRGames::Scripting::Modding
