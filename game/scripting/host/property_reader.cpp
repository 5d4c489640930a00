#include <fmt/format.h>

#include <algorithm>

#include "game/scripting/host/calc.h"
#include "game/scripting/host/declared_fields.h"
#include "game/scripting/host/properties.h"
#include "game/scripting/host/stored_number.h"
#include "game/scripting/syntax/expressions.h"

namespace game {
namespace {

using namespace scripting;
using Kind = ScriptPropertyKind;

constexpr std::pair<std::string_view, engine::Colour> kColourConstants[] = {
    {"black", {0, 0, 0}},
    {"blue", {0, 0, 1}},
    {"clear", {}},
    {"cyan", {0, 1, 1}},
    {"gray", {0.5, 0.5, 0.5}},
    {"green", {0, 1, 0}},
    {"grey", {0.5, 0.5, 0.5}},
    {"magenta", {1, 0, 1}},
    {"red", {1, 0, 0}},
    {"white", {1, 1, 1}},
    {"yellow", {1, 235 / 255.f, 4 / 255.f}},
};

template <class T> const T* LiteralIn(const Expression& expression) {
    const auto* const literal = expression.As<LiteralExpression>();
    return literal ? std::get_if<T>(&literal->value) : nullptr;
}

std::optional<double> NumberIn(const Expression& expression, bool onlyWhole = false) {
    if (const auto* inParentheses = expression.As<ParenthesizedExpression>())
        return NumberIn(*inParentheses->inner, onlyWhole);
    if (const auto* signed_ = expression.As<UnaryExpression>()) {
        const std::optional<double> number = NumberIn(*signed_->operand, onlyWhole);
        if (number && signed_->op == UnaryOperator::Negate) return 0 - *number;
        return signed_->op == UnaryOperator::Plus ? number : std::nullopt;
    }
    if (const auto* whole = LiteralIn<int64_t>(expression)) return double(*whole);
    if (const auto* real = LiteralIn<double>(expression); real && !onlyWhole) return *real;
    return {};
}

std::optional<engine::Colour> ColourIn(const Expression& expression) {
    const auto isColour = [](const std::string& name) { return name == "Color" || name == "Colour"; };
    if (const auto* access = expression.As<MemberAccessExpression>()) {
        const auto* const type = access->target->As<IdentifierExpression>();
        for (const auto& [name, colour] : kColourConstants)
            if (type && isColour(type->name) && name == access->memberName) return colour;
    }
    const auto* const made = expression.As<NewExpression>();
    if (!made || !isColour(made->targetType->ToString()) || made->arguments.size() < 3 || made->arguments.size() > 4)
        return {};
    float channels[] = {0, 0, 0, 1}, *next = channels;
    for (const Expression* argument : made->arguments) {
        const std::optional<double> number = NumberIn(*argument);
        if (!number) return {};
        *next++ = float(*number);
    }
    return engine::Colour(channels[0], channels[1], channels[2], channels[3]);
}

// Empty: this is no initial value for that kind.
std::optional<std::string> DefaultOf(Kind kind, const Expression* given) {
    const auto format = [](engine::Colour colour) { return "#" + ScriptColor::ToHtmlRGBA(colour); };
    if (!given)
        return kind == Kind::Color ? format({}) : kind == Kind::Int || kind == Kind::Float || kind == Kind::Bool ? "0" : "";
    switch (kind) {
        case Kind::Int:
            if (const auto number = NumberIn(*given, true); number >= INT32_MIN && number <= INT32_MAX)
                return ScriptPropertyReader::Format(int(*number));
            return {};
        case Kind::Float:
            return NumberIn(*given).transform([](double number) { return ScriptPropertyReader::Format(float(number)); });
        case Kind::Bool:
            if (const bool* flag = LiteralIn<bool>(*given)) return *flag ? "1" : "0";
            return {};
        case Kind::Color: return ColourIn(*given).transform(format);
        case Kind::Text:
            if (const auto* text = LiteralIn<std::u16string>(*given)) return ToUtf8(*text);
            [[fallthrough]];
        default: return LiteralIn<std::monostate>(*given) ? std::optional<std::string>("") : std::nullopt;
    }
}

const char* ExpectedDefaultOf(Kind kind) {
    if (kind == Kind::Color) return "Color.<name> or new Color(r, g, b) / new Color(r, g, b, a)";
    const bool isPicked = kind == Kind::Object || kind == Kind::Prefab || kind == Kind::ObjectList;
    return isPicked ? "left out (it is picked in the level editor panel)" : "a literal value";
}

// Returns one comment for each line of the source.
std::vector<std::string_view> CommentsOf(std::string_view source) {
    std::vector<std::string_view> comments;
    for (std::size_t start = 0, end; start <= source.size(); start = end + 1) {
        end = std::min(source.find('\n', start), source.size());
        std::string_view rest = source.substr(start, end - start);
        for (bool inText = false; !rest.empty() && (inText || !rest.starts_with("//")); rest.remove_prefix(1))
            if (rest[0] == '"') inText = !inText;
            else if (inText && rest[0] == '\\' && rest.size() > 1) rest.remove_prefix(1);
        comments.push_back(rest.empty() ? rest : Trim(rest.substr(2)));
    }
    return comments;
}

// Takes "-1.5" from the front, with the blanks behind it.
std::optional<float> TakeNumber(std::string_view& text) {
    const auto digitsFrom = [&](std::size_t at) { return std::min(text.find_first_not_of("0123456789", at), text.size()); };
    const std::size_t first = text.starts_with('-');
    std::size_t end = digitsFrom(first);
    if (end == first) return {};
    if (text.substr(end).starts_with('.') && digitsFrom(end + 1) > end + 1) end = digitsFrom(end + 1);
    return StoredNumber<float>(std::exchange(text, Trim(text.substr(end))).substr(0, end));
}

void ReadRange(std::string_view comment, ScriptPropertyInfo& property) {
    const std::optional<float> min = TakeNumber(comment);
    if (!min || !comment.starts_with("..")) return;
    comment = Trim(comment.substr(2));
    if (const std::optional<float> max = TakeNumber(comment))
        property.ranged = true, property.min = *min, property.max = *max, property.help = comment;
}

}  // namespace

std::string ScriptPropertyReader::LabelOf(const std::string& name) {
    std::string label;
    for (std::size_t i = 0; i < name.size(); i++) {
        const unsigned char before = i ? name[i - 1] : ' ', letter = name[i], after = name[i + 1];
        if (std::isupper(letter) &&
            (std::islower(before) || std::isdigit(before) || (std::isupper(before) && std::islower(after))))
            label += ' ';
        if (letter != '_') label += char(letter);
        else if (before != '_') label += ' ';
    }
    return std::string(Trim(label));
}

std::expected<ScriptPropertyReader::Result, std::string> ScriptPropertyReader::TryRead(const std::string& wrappedSource,
                                                                                       const std::string& path,
                                                                                       const ScriptPropertyTypeMap& types) {
    const DeclaredFields fields(wrappedSource);
    const std::vector<std::string_view> comments = CommentsOf(wrappedSource);
    std::u16string compilable = fields.text;
    ScriptProperties properties;
    std::set<std::string> names;
    for (const DeclaredFields::Field& field : fields.all) {
        if (!field.isPublic) continue;
        const std::string& name = field.declarator.name;
        const std::size_t line = field.declarator.location.line;
        const auto fail = [&](std::string_view what, std::string_view expected) {
            return std::unexpected(fmt::format("{}({}): {} '{}' must be {}", path, line, what, name, expected));
        };
        const std::optional<Kind> kind = types.TryKindOf(field.typeName, name);
        if (!kind) return fail("public field", types.Describe());
        const std::optional<std::string> initial = DefaultOf(*kind, field.declarator.initializer);
        if (!initial) return fail("the default of", ExpectedDefaultOf(*kind));

        const std::string_view comment = line <= comments.size() ? comments[line - 1] : "";
        ScriptPropertyInfo property{.kind = *kind,
                                    .field = name,
                                    .label = LabelOf(name),
                                    .byDefault = *initial,
                                    .help = std::string(comment),
                                    .typeName = field.typeName};
        if (kind == Kind::Int || kind == Kind::Float) ReadRange(comment, property);
        if (property.max < property.min) return fail("the range of", "min..max with min <= max");
        if (!names.insert(name).second) continue;
        properties.push_back(std::move(property));
        if (kind == Kind::Color)  // blanks out the value, but keeps its line breaks, so that the numbers of lines stay right
            std::replace_if(
                &compilable[field.equalsAt], &compilable[field.endAt],
                [](char16_t unit) { return unit != '\n' && unit != '\r'; }, u' ');
    }
    return Result{std::move(properties), ToUtf8(compilable)};
}

}  // namespace game
