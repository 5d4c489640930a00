#pragma once

#include <algorithm>

#include "game/scripting/lexing/token.h"
#include "game/scripting/syntax/node.h"

namespace game::scripting {

using enum TokenKind;

// Unwinds the rules when a script is too deep or too costly to read. It has been reported by then.
struct LimitReached {};

// What the rules of the grammar stand on: a place among the tokens, reports, and the limits on depth and work.
class TokenReader {
public:
    TokenReader(std::u16string_view source, std::string sourceName, SyntaxArena& arena);
    // Reads a hole of an interpolated string, which begins at `origin`. Reports and limits are those of `outer`.
    TokenReader(std::u16string_view hole, const SourceLocation& origin, TokenReader& outer);

    const std::vector<ScriptDiagnostic>& Diagnostics() const { return shared_->diagnostics; }
    SourceLocation Here() const { return InScript(Peek().GetLocation(origin_.sourceName)); }
    template <class T, class... Fields> T* Make(const SourceLocation& location, Fields&&... fields) {
        return arena_.Make<T>(location, std::forward<Fields>(fields)...);
    }

protected:
    const Token& Peek(size_t offset = 0) const { return tokens_[std::min(position_ + offset, tokens_.size() - 1)]; }
    TokenKind Kind(size_t offset = 0) const { return Peek(offset).kind; }
    bool At(TokenKind kind) const { return Kind() == kind; }
    bool AtAny(std::initializer_list<TokenKind> kinds, size_t offset = 0) const {
        return std::ranges::count(kinds, Kind(offset)) > 0;
    }
    bool Before(TokenKind closer) const { return !At(closer) && !At(EndOfFile); }
    bool IsContextualKeyword(std::u16string_view word) const { return At(Identifier) && Text(Peek()) == word; }
    bool IsAdjacentShiftRight() const { return At(GreaterThan) && Kind(1) == GreaterThan && Peek().End() == Peek(1).start; }
    bool IsAdjacentShiftRightAssign() const {
        return At(GreaterThan) && Kind(1) == GreaterThanEquals && Peek().End() == Peek(1).start;
    }
    bool IsParenthesizedLambdaAhead() const { return opensLambda_[position_]; }
    std::u16string_view Text(const Token& token) const { return token.GetText(source_); }
    std::string Name(const Token& token) const { return ToUtf8(Text(token)); }

    const Token& Advance();
    SourceLocation Take();  // advances, and tells where the token stood
    bool Accept(TokenKind kind);
    bool AcceptWord(std::u16string_view word) { return IsContextualKeyword(word) && Accept(Identifier); }
    // On failure these report an error and consume nothing. Without a message, that is "Expected " and the kind.
    const Token& Expect(TokenKind kind, std::string_view message = {});
    std::string ExpectIdentifier();
    void ReportError(std::string code, std::string message, const SourceLocation& location);

    // Reads one or more items with commas between them.
    template <class Rule> auto Separated(Rule rule) {
        std::vector<decltype(rule())> items;
        do items.push_back(rule());
        while (Accept(Comma));
        return items;
    }
    // Reads any number of items, even none, and then the closer. Braces allow a comma after the last item.
    template <class Rule> auto SeparatedUntil(TokenKind closer, Rule rule) {
        std::vector<decltype(rule())> items;
        if (!At(closer)) {
            do items.push_back(rule());
            while (Accept(Comma) && !(closer == CloseBrace && At(closer)));
        }
        Expect(closer);
        return items;
    }

    // Going back frees the nodes made since the mark. Diagnostics stay.
    struct Mark {
        size_t position;
        size_t nodes;
    };
    Mark Save() const { return {position_, arena_.Count()}; }
    std::nullptr_t Restore(Mark mark);

    // Limits the depth of recursion. Every rule that can call itself holds one while it runs.
    class Nesting {
    public:
        explicit Nesting(TokenReader& reader);
        Nesting(const Nesting&) = delete;
        ~Nesting();
        // For chains that are read in a loop: everything that the rule has read so far moves one level down.
        void Wrap();

    private:
        TokenReader& reader_;
        int deepestOutside_;
    };

private:
    struct Shared {
        std::vector<ScriptDiagnostic> diagnostics;
        size_t stepsLeft = 0;
        int depth = 0;
        int deepest = 0;  // the lowest level that the innermost Nesting has reached
    };

    void Lex();
    SourceLocation InScript(SourceLocation location) const;
    void Spend(size_t steps);
    void CheckDepth(int depth);

    std::u16string_view source_;
    SourceLocation origin_;
    SyntaxArena& arena_;
    std::shared_ptr<Shared> shared_;
    std::vector<Token> tokens_;
    std::vector<bool> opensLambda_;  // for each token, whether it is a '(' whose ')' is followed by "=>"
    size_t position_ = 0;
};

}  // namespace game::scripting
