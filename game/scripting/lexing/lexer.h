#pragma once

#include <vector>

#include "game/scripting/lexing/token.h"

namespace VYRGames::Scripting::Lexing {

// One pass over one source, which must outlive it. Each error gives one diagnostic and one BadToken, and the pass goes on.
class Lexer {
public:
    explicit Lexer(std::u16string_view source, std::shared_ptr<const std::string> sourceName = nullptr);

    std::vector<Token> Lex();  // the last is always EndOfFile
    const std::vector<ScriptDiagnostic>& Diagnostics() const { return diagnostics; }

private:
    bool Has(int ahead = 0) const { return size_t(offset + ahead) < source.size(); }
    bool AtLineEnd() const { return !Has() || Peek() == '\n'; }
    char16_t Peek(int ahead = 0) const { return Has(ahead) ? source[offset + ahead] : 0; }
    void Advance(int count = 1);
    bool AcceptAny(std::u16string_view choices);
    void SkipAll(std::u16string_view choices);
    void SkipTrivia();
    bool SkipQuoted();
    bool SkipHole();

    TokenKind Scan();
    TokenKind ScanWord();
    TokenKind ScanNumber();
    TokenKind ScanIntegerSuffix();
    TokenKind ScanInterpolatedString();
    TokenKind ScanChar();
    TokenKind ScanOperator();
    TokenKind Fail(std::string code, std::string message);

    std::u16string_view source;
    std::shared_ptr<const std::string> sourceName;
    std::vector<ScriptDiagnostic> diagnostics;
    Token token;  // the one being scanned
    int offset = 0;
    int line = 1;
    int column = 1;
};

}  // namespace VYRGames::Scripting::Lexing
