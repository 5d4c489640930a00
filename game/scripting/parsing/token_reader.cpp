#include "game/scripting/parsing/token_reader.h"

#include "game/scripting/lexing/lexer.h"
#include "game/scripting/parsing/parser.h"

namespace game::scripting {
namespace {

// A step is a token read, or read again. Honest scripts take fewer than two for each code unit; rules that try and go
// back can be made to double their work with each level.
constexpr size_t freeSteps = 250'000;
constexpr size_t stepsPerCodeUnit = 8;

}  // namespace

TokenReader::TokenReader(std::u16string_view source, std::string sourceName, SyntaxArena& arena)
    : source_(source),
      origin_{std::make_shared<const std::string>(std::move(sourceName))},
      arena_(arena),
      shared_(std::make_shared<Shared>()) {
    shared_->stepsLeft = freeSteps + stepsPerCodeUnit * source.size();
    Lex();
}

TokenReader::TokenReader(std::u16string_view hole, const SourceLocation& origin, TokenReader& outer)
    : source_(hole), origin_(origin), arena_(outer.arena_), shared_(outer.shared_) {
    Lex();
}

void TokenReader::Lex() {
    Lexer lexer(source_, origin_.sourceName);
    tokens_ = lexer.Lex();
    for (const ScriptDiagnostic& error : lexer.Diagnostics())
        ReportError(error.code, error.message, InScript(error.location));

    opensLambda_.resize(tokens_.size());
    std::vector<size_t> open;
    for (size_t i = 0; i < tokens_.size(); ++i) {
        if (Kind(i) == OpenParen) open.push_back(i);
        if (Kind(i) != CloseParen || open.empty()) continue;
        opensLambda_[open.back()] = Kind(i + 1) == Arrow;
        open.pop_back();
    }
}

SourceLocation TokenReader::InScript(SourceLocation location) const {
    if (location.line == 1) location.column += origin_.column - 1;
    location.line += origin_.line - 1;
    location.offset += origin_.offset;
    return location;
}

const Token& TokenReader::Advance() {
    const Token& token = Peek();
    Spend(1 + token.length / 4);  // a long token is copied, and its holes are lexed, each time it is read
    if (position_ + 1 < tokens_.size()) ++position_;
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
    shared_->diagnostics.push_back({DiagnosticSeverity::Error, std::move(code), std::move(message), location});
}

std::nullptr_t TokenReader::Restore(Mark mark) {
    position_ = mark.position;
    arena_.Truncate(mark.nodes);
    return nullptr;
}

void TokenReader::Spend(size_t steps) {
    if (steps > shared_->stepsLeft) {
        ReportError("VYR0117", "Script is too complex to parse", Here());
        throw LimitReached{};
    }
    shared_->stepsLeft -= steps;
}

void TokenReader::CheckDepth(int depth) {
    if (depth <= Parser::MaxDepth) return;
    ReportError("VYR0116", "Script is nested too deeply", Here());
    throw LimitReached{};
}

TokenReader::Nesting::Nesting(TokenReader& reader) : reader_(reader), deepestOutside_(reader.shared_->deepest) {
    reader.CheckDepth(reader.shared_->depth + 1);
    reader.shared_->deepest = ++reader.shared_->depth;
}

TokenReader::Nesting::~Nesting() {
    --reader_.shared_->depth;
    reader_.shared_->deepest = std::max(reader_.shared_->deepest, deepestOutside_);
}

void TokenReader::Nesting::Wrap() { reader_.CheckDepth(++reader_.shared_->deepest); }

}  // namespace game::scripting
