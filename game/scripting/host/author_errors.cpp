#include "game/scripting/host/author_errors.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

#include "game/scripting/lexing/lexer.h"

namespace game {
namespace {

using namespace scripting;
using enum TokenKind;

constexpr std::pair<std::string_view, std::string_view> kAdvice[] = {
    {"Unterminated string literal", ": the '\"' at its end is missing"},
    {"Unterminated interpolated string", ": the '\"' at its end is missing"},
    {"Unterminated character literal", ": a text stands in double quotes"},
    {"Unexpected character '“'", ": a text stands in plain quotes, \"\""},
    {"Unexpected character '”'", ": a text stands in plain quotes, \"\""},
    {"Unexpected 'const' in expression", ": a constant stands outside of methods"},
    {"Expected identifier, got 'in'", ": write foreach (var name in ...)"},
    {"Unsupported binary operator NullCoalescing", ". In place of a ?? b, write a != null ? a : b"},
    {"Unsupported compound op NullCoalescingAssign", ". In place of a ?\?= b, write if (a == null) a = b"},
    {"Unsupported expression: AsExpression", ". In place of var b = a as Type, write if (a is Type b)"},
    {"Expected member declaration",
     ". Outside of methods stand only fields, which begin with their type, such as int, and methods"},
};

class AuthorsView {
public:
    explicit AuthorsView(std::string_view source) : text_(ToUtf16(source)), tokens_(Lexer(text_).Lex()) {}

    SourceLocation Place(const ScriptDiagnostic&, std::size_t before) const;
    bool IsUsing(const SourceLocation& at) const;
    std::optional<ScriptDiagnostic> StrayBrace() const;
    std::optional<ScriptDiagnostic> OpenComment() const;

private:
    bool BeginsLine(const Token& token) const { return Indent(token) == token.column - 1; }
    int Indent(const Token&) const;  // the indent of the line in which the token stands

    const std::u16string text_;
    const std::vector<Token> tokens_;
};

// The compiler misses a token only when it comes to the next one, which may stand some lines below. The error belongs right
// behind the token before.
SourceLocation AuthorsView::Place(const ScriptDiagnostic& error, std::size_t before) const {
    SourceLocation at = error.location;
    if (at.line == 1) at.column = std::max(1, at.column - int(before));
    at.offset = std::max(0, at.offset - int(before));

    const auto next = std::ranges::lower_bound(tokens_.begin(), tokens_.end() - 1, at.offset, {}, &Token::start);
    if (next == tokens_.begin()) return at;
    const Token& last = *std::prev(next);
    const bool isBeyond = at.offset >= int(text_.size());
    const bool isOpen = last.line < at.line && last.kind != Semicolon && last.kind != OpenBrace && last.kind != CloseBrace;
    const bool isMissing =
        error.message.starts_with("Expected ';'") || (isOpen && (error.code == "VYR0103" || error.code == "VYR0100"));
    if (!isBeyond && !isMissing) return at;
    return {at.sourceName, last.line, last.column + last.length - 1, last.End() - 1, 1};
}

bool AuthorsView::IsUsing(const SourceLocation& at) const {
    return std::ranges::any_of(tokens_,
                               [&](const Token& token) { return token.start == at.offset && token.kind == UsingKeyword; });
}

int AuthorsView::Indent(const Token& token) const {
    const std::u16string_view line = std::u16string_view(text_).substr(std::size_t(token.start - token.column + 1));
    return int(std::min(line.find_first_not_of(u" \t"), line.size()));
}

// A comment that is never closed swallows the rest of the script, with all braces.
std::optional<ScriptDiagnostic> AuthorsView::OpenComment() const {
    const std::size_t at = text_.rfind(u"/*"), codeEnd = tokens_.size() > 1 ? std::size_t(tokens_.end()[-2].End()) : 0;
    if (at == text_.npos || at < codeEnd || text_.find(u"*/", at + 2) != text_.npos) return {};
    const int line = tokens_.back().line - int(std::count(text_.begin() + long(at), text_.end(), u'\n'));
    return ScriptDiagnostic{DiagnosticSeverity::Error,
                            "VYR0103",
                            "The comment that begins in this line has no */",
                            {{}, line, int(at - (text_.rfind(u'\n', at) + 1)) + 1, int(at), 2}};
}

// The compiler misses a brace only at the end, or stumbles over all that follows one too many. Authors indent what they mean, so
// the first brace that stands further in or out than its partner is the one.
std::optional<ScriptDiagnostic> AuthorsView::StrayBrace() const {
    const auto tell = [](const Token& brace, const char* message) {
        return ScriptDiagnostic{DiagnosticSeverity::Error, "VYR0103", message, brace.GetLocation({})};
    };
    std::vector<const Token*> open;
    const Token *unclosed = nullptr, *unopened = nullptr;
    for (const Token& token : tokens_) {
        if (token.kind == BadToken) return {};  // an unreadable token may contain a brace
        if (token.kind == OpenBrace) open.push_back(&token);
        if (token.kind != CloseBrace) continue;
        if (open.empty()) return tell(unopened ? *unopened : token, "The '}' in this line has no '{'");
        if (BeginsLine(token)) {
            const int further = Indent(token) - Indent(*open.back());
            if (further < 0 && !unclosed) unclosed = open.back();
            if (further > 0 && !unopened) unopened = &token;
        }
        open.pop_back();
    }
    if (open.empty()) return {};
    return tell(unclosed ? *unclosed : *open.back(), "The '{' in this line has no '}'");
}

}  // namespace

std::vector<ScriptDiagnostic> ForAuthor(std::vector<ScriptDiagnostic> found, std::string_view source, std::size_t before) {
    if (found.empty()) return found;
    const AuthorsView view(source);
    const auto endsTooSoon = [](const ScriptDiagnostic& each) { return each.message.ends_with("got end of input"); };
    if (std::ranges::any_of(found, endsTooSoon))
        if (const auto comment = view.OpenComment()) return {*comment};
    for (ScriptDiagnostic& each : found) {
        each.location = view.Place(each, before);
        if (each.message == "Expected member declaration" && view.IsUsing(each.location))
            each.message = "Scripts need no 'using': delete this line";
        for (const auto& [message, advice] : kAdvice)
            if (each.message == message) each.message += advice;
    }
    if (const auto stray = view.StrayBrace()) {
        std::erase_if(found, [&](const ScriptDiagnostic& each) { return each.location.line >= stray->location.line; });
        found.push_back(*stray);
    }
    const auto stage = [](const ScriptDiagnostic& each) {  // 0 to 2: errors of letters, of grammar, of meaning
        return each.code.starts_with("VYR00") ? 0 : each.code.starts_with("VYR01") ? 1 : 2;
    };
    std::ranges::sort(found, {}, [&](const ScriptDiagnostic& each) {
        return std::tuple(each.location.line, -std::to_underlying(each.severity), stage(each), each.location.column);
    });
    const auto others = std::ranges::unique(found, [&](const ScriptDiagnostic& first, const ScriptDiagnostic& other) {
        return first.location.line == other.location.line && (stage(first) < 2 || first.message == other.message);
    });
    found.erase(others.begin(), others.end());
    return found;
}

}  // namespace game
