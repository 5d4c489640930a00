#pragma once

#include <vector>

#include "game/scripting/lexing/token.h"

namespace game::scripting {

// Splits one source text, which must outlive it, into tokens. Each error gives one diagnostic and one BadToken, and the
// lexer goes on.
class Lexer {
public:
    explicit Lexer(std::u16string_view source, std::shared_ptr<const std::string> sourceName = nullptr);

    std::vector<Token> Lex();  // the last is always EndOfFile
    const std::vector<ScriptDiagnostic>& Diagnostics() const { return diagnostics_; }

private:
    bool Has(int ahead = 0) const { return size_t(offset_ + ahead) < source_.size(); }
    bool AtLineEnd() const { return !Has() || Peek() == '\n'; }
    char16_t Peek(int ahead = 0) const { return Has(ahead) ? source_[offset_ + ahead] : 0; }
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

    std::u16string_view source_;
    std::shared_ptr<const std::string> sourceName_;
    std::vector<ScriptDiagnostic> diagnostics_;
    Token token_;  // the token that is being read
    int offset_ = 0;
    int line_ = 1;
    int column_ = 1;
};

}  // namespace game::scripting
