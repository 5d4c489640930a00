#include <charconv>

#include "game/scripting/parsing/grammar.h"

namespace game::scripting {
namespace {

constexpr size_t nowhere = std::u16string_view::npos;

template <class Number, class... Base> std::optional<Number> ReadAll(std::string_view text, Base... base) {
    Number value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base...);
    if (error != std::errc{} || end != text.data() + text.size()) return std::nullopt;
    return value;
}

std::optional<int64_t> ReadInteger(std::string_view text) {
    text = text.substr(0, text.find_first_of("uUlL"));
    const size_t prefix = text.find_first_of("xXbB");
    if (prefix == nowhere) return ReadAll<int64_t>(text);
    // Hexadecimal and binary literals spell out bits: all 64 set is -1.
    return ReadAll<uint64_t>(text.substr(2), text[prefix] == 'x' || text[prefix] == 'X' ? 16 : 2);
}

std::optional<double> ReadFloat(std::string_view text) {
    return ReadAll<double>(text.substr(0, text.find_first_of("fFdDmM")));
}

// The character at `i`, or the escape that begins there; moves past it.
char16_t ReadCharacter(std::u16string_view body, size_t& i) {
    if (body[i] != '\\' || i + 1 == body.size()) return body[i++];
    const char16_t escaped = body[i + 1];
    i += 2;
    const size_t known = std::u16string_view(u"0abfnrtv").find(escaped);
    return known == nowhere ? escaped : u"\0\a\b\f\n\r\t\v"[known];
}

std::u16string Unquote(std::u16string_view text) {
    const std::u16string_view body = text.substr(1, text.size() - 2);
    std::u16string value;
    for (size_t i = 0; i < body.size();) value += ReadCharacter(body, i);
    return value;
}

// The place after `i`; after the whole quoted run, if one begins there.
size_t Next(std::u16string_view text, size_t i) {
    const char16_t first = text[i++];
    if (first != '"' && first != '\'') return i;
    while (i < text.size() && text[i] != first) i += text[i] == '\\' ? 2 : 1;
    return i + 1;
}

size_t FindHoleEnd(std::u16string_view body, size_t open) {
    int depth = 0;
    for (size_t i = open; i < body.size(); i = Next(body, i)) {
        depth += (body[i] == '{') - (body[i] == '}');
        if (depth == 0) return i;
    }
    return nowhere;
}

size_t FindFormatColon(std::u16string_view hole) {
    int round = 0, square = 0, curly = 0;
    for (size_t i = 0; i < hole.size(); i = Next(hole, i)) {
        round += (hole[i] == '(') - (hole[i] == ')');
        square += (hole[i] == '[') - (hole[i] == ']');
        curly += (hole[i] == '{') - (hole[i] == '}');
        if (hole.substr(i).starts_with(u"::")) ++i;
        else if (hole[i] == ':' && !round && !square && !curly) return i;
    }
    return nowhere;
}

// Moves a place inside a token forward, to the code unit `index` of its text.
void MoveTo(SourceLocation& place, const SourceLocation& token, std::u16string_view text, size_t index) {
    for (; size_t(place.offset - token.offset) < index; ++place.offset) {
        const bool breaks = text[place.offset - token.offset] == '\n';
        place.line += breaks;
        place.column = breaks ? 1 : place.column + 1;
    }
}

}  // namespace

const Expression* Grammar::ErrorLiteral(const SourceLocation& at) {
    return Make<LiteralExpression>(at, LiteralKind::Null, LiteralValue{}, u"<error>");
}

const Expression* Grammar::TryParseLiteral() {
    const std::u16string_view text = Text(Peek());
    const auto literal = [&](LiteralKind kind, LiteralValue value) -> const Expression* {
        return Make<LiteralExpression>(Take(), kind, std::move(value), std::u16string(text));
    };
    const auto number = [&](LiteralKind kind, auto value) {
        if (value) return literal(kind, *value);
        ReportError("VYR0118", "Number is malformed or out of range", Here());
        return ErrorLiteral(Take());
    };
    switch (Kind()) {
        case IntegerLiteral: return number(LiteralKind::Integer, ReadInteger(ToUtf8(text)));
        case FloatLiteral: return number(LiteralKind::Float, ReadFloat(ToUtf8(text)));
        case StringLiteral: return literal(LiteralKind::String, Unquote(text));
        case CharLiteral: return literal(LiteralKind::Char, text.size() > 2 ? Unquote(text).front() : u'\0');
        case InterpolatedStringLiteral: return ParseInterpolatedString();
        case TrueKeyword: return literal(LiteralKind::Boolean, true);
        case FalseKeyword: return literal(LiteralKind::Boolean, false);
        case NullKeyword: return literal(LiteralKind::Null, {});
        default: return nullptr;
    }
}

const Expression* Grammar::ParseInterpolatedString() {
    const std::u16string_view text = Text(Peek());
    const std::u16string_view unclosed = text.substr(0, text.size() - 1);
    const SourceLocation at = Take();
    SourceLocation holeStart = at;
    std::vector<InterpolationPart> parts;
    const auto append = [&](char16_t c) {
        if (parts.empty() || !parts.back().IsText()) parts.emplace_back();
        parts.back().text += c;
    };

    for (size_t i = 2; i < unclosed.size();) {
        if (unclosed.substr(i, 2) == u"{{" || unclosed.substr(i, 2) == u"}}") {
            append(text[i]);
            i += 2;
        } else if (text[i] != '{') {
            append(ReadCharacter(unclosed, i));
        } else if (const size_t end = FindHoleEnd(unclosed, i); end != nowhere) {
            const std::u16string_view hole = text.substr(i + 1, end - i - 1);
            const size_t colon = FindFormatColon(hole);
            MoveTo(holeStart, at, text, i + 1);
            parts.push_back({{}, Grammar(hole.substr(0, colon), holeStart, *this).ParseBinaryExpression(), {}});
            if (colon != nowhere) parts.back().formatSpec = hole.substr(colon + 1);
            i = end + 1;
        } else {
            ReportError("VYR0001", "Unterminated interpolated expression", at);
            return Make<LiteralExpression>(at, LiteralKind::String, std::u16string(), std::u16string(text));
        }
    }
    return Make<InterpolatedStringExpression>(at, std::move(parts));
}

}  // namespace game::scripting
