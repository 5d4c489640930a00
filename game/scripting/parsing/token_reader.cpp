#include "game/scripting/parsing/token_reader.h"

#include "game/scripting/lexing/lexer.h"
#include "game/scripting/parsing/parser.h"

namespace VYRGames::Scripting::Parsing {
namespace {

using Lexing::TokenKindFormat;

// A step is a token read, or read again. Honest scripts take fewer than two for each code unit; rules that try and go
// back can be made to double their work with each level.
constexpr size_t freeSteps = 250'000;
constexpr size_t stepsPerCodeUnit = 8;

}  // namespace

TokenReader::TokenReader(std::u16string_view source, std::string sourceName, Syntax::SyntaxArena& arena)
    : source(source),
      origin{std::make_shared<const std::string>(std::move(sourceName))},
      arena(arena),
      shared(std::make_shared<Shared>()) {
    shared->stepsLeft = freeSteps + stepsPerCodeUnit * source.size();
    Lex();
}

TokenReader::TokenReader(std::u16string_view hole, const SourceLocation& origin, TokenReader& outer)
    : source(hole), origin(origin), arena(outer.arena), shared(outer.shared) {
    Lex();
}

void TokenReader::Lex() {
    Lexing::Lexer lexer(source, origin.SourceName);
    tokens = lexer.Lex();
    for (const ScriptDiagnostic& error : lexer.Diagnostics())
        ReportError(error.Code, error.Message, InScript(error.Location));

    opensLambda.resize(tokens.size());
    std::vector<size_t> open;
    for (size_t i = 0; i < tokens.size(); ++i) {
        if (Kind(i) == OpenParen) open.push_back(i);
        if (Kind(i) != CloseParen || open.empty()) continue;
        opensLambda[open.back()] = Kind(i + 1) == Arrow;
        open.pop_back();
    }
}

SourceLocation TokenReader::InScript(SourceLocation location) const {
    if (location.Line == 1) location.Column += origin.Column - 1;
    location.Line += origin.Line - 1;
    location.Offset += origin.Offset;
    return location;
}

const Token& TokenReader::Advance() {
    const Token& token = Peek();
    Spend(1 + token.Length / 4);  // a long token is copied, and its holes are lexed, each time it is read
    if (position + 1 < tokens.size()) ++position;
    return token;
}

SourceLocation TokenReader::Take() {
    SourceLocation location = Here();
    Advance();
    return location;
}

bool TokenReader::Accept(TokenKind kind) {
    if (!At(kind)) return false;
    Advance();
    return true;
}

const Token& TokenReader::Expect(TokenKind kind, std::string_view message) {
    if (At(kind)) return Advance();
    const std::string expected = message.empty() ? "Expected " + TokenKindFormat::Describe(kind) : std::string(message);
    ReportError("VYR0103", expected + ", got " + TokenKindFormat::Describe(Kind()), Here());
    return Peek();
}

std::string TokenReader::ExpectIdentifier() {
    if (At(Identifier)) return Name(Advance());
    ReportError("VYR0114", "Expected identifier", Here());
    return "?";
}

void TokenReader::ReportError(std::string code, std::string message, const SourceLocation& location) {
    shared->diagnostics.push_back({DiagnosticSeverity::Error, std::move(code), std::move(message), location});
}

std::nullptr_t TokenReader::Restore(Mark mark) {
    position = mark.position;
    arena.Truncate(mark.nodes);
    return nullptr;
}

void TokenReader::Spend(size_t steps) {
    if (steps > shared->stepsLeft) {
        ReportError("VYR0117", "Script is too complex to parse", Here());
        throw LimitReached{};
    }
    shared->stepsLeft -= steps;
}

void TokenReader::CheckDepth(int depth) {
    if (depth <= Parser::MaxDepth) return;
    ReportError("VYR0116", "Script is nested too deeply", Here());
    throw LimitReached{};
}

TokenReader::Nesting::Nesting(TokenReader& reader) : reader(reader), deepestOutside(reader.shared->deepest) {
    reader.CheckDepth(reader.shared->depth + 1);
    reader.shared->deepest = ++reader.shared->depth;
}

TokenReader::Nesting::~Nesting() {
    --reader.shared->depth;
    reader.shared->deepest = std::max(reader.shared->deepest, deepestOutside);
}

void TokenReader::Nesting::Wrap() { reader.CheckDepth(++reader.shared->deepest); }

}  // namespace VYRGames::Scripting::Parsing
