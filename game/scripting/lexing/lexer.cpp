#include "game/scripting/lexing/lexer.h"

namespace game::scripting {
namespace {

using enum TokenKind;

constexpr std::u16string_view digits = u"0123456789";

bool IsDigit(char16_t c) { return c >= '0' && c <= '9'; }
bool StartsWord(char16_t c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }

}  // namespace

Lexer::Lexer(std::u16string_view source, std::shared_ptr<const std::string> sourceName)
    : source_(source), sourceName_(sourceName ? std::move(sourceName) : std::make_shared<const std::string>("<script>")) {}

std::vector<Token> Lexer::Lex() {
    std::vector<Token> tokens;
    do {
        SkipTrivia();
        token_ = {EndOfFile, offset_, 0, line_, column_};
        if (Has()) token_.kind = Scan();
        token_.length = offset_ - token_.start;
        tokens.push_back(token_);
    } while (token_.kind != EndOfFile);
    return tokens;
}

void Lexer::Advance(int count) {
    for (; count > 0 && Has(); --count) {
        if (source_[offset_++] == '\n') {
            ++line_;
            column_ = 0;
        }
        ++column_;
    }
}

bool Lexer::AcceptAny(std::u16string_view choices) {
    if (!choices.contains(Peek())) return false;
    Advance();
    return true;
}

void Lexer::SkipAll(std::u16string_view choices) {
    while (choices.contains(Peek())) Advance();
}

void Lexer::SkipTrivia() {
    for (;;) {
        SkipAll(u" \t\r\n");
        if (Peek() == '/' && Peek(1) == '/') {
            while (!AtLineEnd()) Advance();
        } else if (Peek() == '/' && Peek(1) == '*') {
            Advance(2);
            while (Has() && !(Peek() == '*' && Peek(1) == '/')) Advance();
            Advance(2);
        } else {
            return;
        }
    }
}

// Skips a quoted text up to its closing quote; false if the line ends first.
bool Lexer::SkipQuoted() {
    const char16_t quote = Peek();
    Advance();
    while (!AtLineEnd() && Peek() != quote) Advance(Peek() == '\\' ? 2 : 1);
    return AcceptAny({&quote, 1});
}

// Skips a part in braces up to its '}'; false if the line ends first.
bool Lexer::SkipHole() {
    int depth = 0;
    do {
        if (AtLineEnd()) return false;
        depth += (Peek() == '{') - (Peek() == '}');
        if (Peek() == '"' || Peek() == '\'') SkipQuoted();
        else Advance();
    } while (depth > 0);
    return true;
}

TokenKind Lexer::Scan() {
    if (StartsWord(Peek())) return ScanWord();
    if (IsDigit(Peek())) return ScanNumber();
    if (Peek() == '"') return SkipQuoted() ? StringLiteral : Fail("VYR0001", "Unterminated string literal");
    if (Peek() == '$' && Peek(1) == '"') return ScanInterpolatedString();
    if (Peek() == '\'') return ScanChar();
    return ScanOperator();
}

TokenKind Lexer::ScanWord() {
    while (StartsWord(Peek()) || IsDigit(Peek())) Advance();
    return KindSpelled(source_.substr(token_.start, offset_ - token_.start)).value_or(Identifier);
}

TokenKind Lexer::ScanNumber() {
    if (AcceptAny(u"0")) {
        const bool hexadecimal = AcceptAny(u"xX");
        if (hexadecimal || AcceptAny(u"bB")) {
            SkipAll(hexadecimal ? u"0123456789abcdefABCDEF" : u"01");
            return ScanIntegerSuffix();
        }
    }
    SkipAll(digits);
    const bool fraction = IsDigit(Peek(1)) && AcceptAny(u".");
    SkipAll(digits);
    const bool exponent = AcceptAny(u"eE");
    if (exponent) {
        AcceptAny(u"+-");
        SkipAll(digits);
    }
    return AcceptAny(u"fFdDmM") || fraction || exponent ? FloatLiteral : ScanIntegerSuffix();
}

TokenKind Lexer::ScanIntegerSuffix() {
    if (AcceptAny(u"uU")) AcceptAny(u"lL");
    else if (AcceptAny(u"lL")) AcceptAny(u"uU");
    return IntegerLiteral;
}

TokenKind Lexer::ScanInterpolatedString() {
    Advance(2);
    while (!AtLineEnd()) {
        if (AcceptAny(u"\"")) return InterpolatedStringLiteral;
        if (Peek() == '\\' || (Peek() == '{' && Peek(1) == '{')) Advance(2);
        else if (Peek() != '{') Advance();
        else if (!SkipHole() && !Has()) return Fail("VYR0001", "Unterminated interpolated expression");
    }
    return Fail("VYR0001", "Unterminated interpolated string");
}

TokenKind Lexer::ScanChar() {
    Advance();
    if (Peek() != '\'') Advance(Peek() == '\\' ? 2 : 1);
    return AcceptAny(u"'") ? CharLiteral : Fail("VYR0002", "Unterminated character literal");
}

TokenKind Lexer::ScanOperator() {
    for (int length = 3; length > 0; --length) {
        const std::u16string_view text = source_.substr(offset_, length);
        if (text.starts_with(u">>")) continue;  // the parser joins these, where they close no type arguments
        if (const auto kind = KindSpelled(text)) {
            Advance(int(text.size()));
            return *kind;
        }
    }
    Advance();
    return Fail("VYR0003", "Unexpected character '" + ToUtf8(source_.substr(token_.start, 1)) + "'");
}

TokenKind Lexer::Fail(std::string code, std::string message) {
    token_.length = offset_ - token_.start;
    diagnostics_.push_back(
        {DiagnosticSeverity::Error, std::move(code), std::move(message), token_.GetLocation(sourceName_)});
    return BadToken;
}

}  // namespace game::scripting
