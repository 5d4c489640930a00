#include "game/scripting/host/vector/svg_syntax.h"

#include <fmt/format.h>
#include <algorithm>
#include <charconv>
#include <utility>

#include "game/framework/util/small_letters.h"

namespace game::SvgSyntax {
namespace {

constexpr std::string_view kSpace = " \t\n\r";
constexpr std::size_t kLongestNumber = 40;

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

// Reads a text from the front, and drops what it has read.
struct Scanner {
    std::string_view rest;
    double limit;

    bool More() {  // skips white space; false at the end
        rest.remove_prefix(std::min(rest.find_first_not_of(kSpace), rest.size()));
        return !rest.empty();
    }
    bool Take(char c) {
        if (!More() || rest[0] != c) return false;
        rest.remove_prefix(1);
        return true;
    }
    std::string_view Take(std::size_t count) { return std::exchange(rest, rest.substr(count)).substr(0, count); }

    std::size_t NumberLength() const {
        const auto isOneOf = [&](std::size_t at, std::string_view signs) {
            return at < rest.size() && signs.contains(rest[at]);
        };
        const auto afterDigits = [&](std::size_t at) {
            return std::min(rest.find_first_not_of("0123456789", at), rest.size());
        };
        const std::size_t first = isOneOf(0, "+-") ? 1 : 0;
        std::size_t end = afterDigits(first);
        const bool hasPoint = isOneOf(end, ".");
        if (hasPoint) end = afterDigits(end + 1);
        if (end - first == (hasPoint ? 1u : 0u)) return 0;
        if (!isOneOf(end, "eE")) return end;
        const std::size_t exponent = end + (isOneOf(end + 1, "+-") ? 2 : 1);
        return afterDigits(exponent) > exponent ? afterDigits(exponent) : end;
    }
    std::optional<double> Number() {
        More();
        std::string_view token = Take(NumberLength());
        if (token.empty() || token.size() > kLongestNumber) return {};
        if (token[0] == '+') token.remove_prefix(1);
        double value = 0;
        const bool fits = std::from_chars(token.data(), token.data() + token.size(), value).ec == std::errc();
        const bool tiny = token.contains("e-") || token.contains("E-");  // what is too small for a double is 0
        if ((!fits && !tiny) || std::abs(value) > limit) return {};
        return value;
    }
    std::optional<double> Flag() {
        if (Take('0')) return 0;
        if (Take('1')) return 1;
        return {};
    }
};

std::optional<int> ArgumentCount(char command) {
    constexpr std::string_view kLetters = "MmLlTtHhVvSsQqCcAaZz";
    constexpr int kCounts[] = {2, 2, 2, 1, 1, 4, 4, 6, 7, 0};
    const std::size_t at = kLetters.find(command);
    return at == kLetters.npos ? std::nullopt : std::optional(kCounts[at / 2]);
}

bool ReadArguments(Scanner& text, PathSegment& segment) {
    const bool isArc = segment.command == 'A' || segment.command == 'a';
    for (int i = 0, count = *ArgumentCount(segment.command); i < count; i++) {
        if (i > 0) text.Take(',');
        const std::optional<double> value = isArc && (i == 3 || i == 4) ? text.Flag() : text.Number();
        if (!value) return false;
        segment.args.push_back(*value);
    }
    return true;
}

bool IsTransform(const TransformStep& step) {
    const std::size_t count = step.args.size();
    if (step.name == "matrix") return count == 6;
    if (step.name == "translate" || step.name == "scale") return count == 1 || count == 2;
    if (step.name == "rotate") return count == 1 || count == 3;
    return (step.name == "skewX" || step.name == "skewY") && count == 1;
}

Affine MatrixOf(const TransformStep& step) {
    const std::vector<double>& a = step.args;
    const double angle = a[0] * kRadiansPerDegree;
    if (step.name == "matrix") return {a[0], a[1], a[2], a[3], a[4], a[5]};
    if (step.name == "translate") return {.e = a[0], .f = a.size() > 1 ? a[1] : 0};
    if (step.name == "scale") return {.a = a[0], .d = a.back()};
    if (step.name == "skewX") return {.c = std::tan(angle)};
    if (step.name == "skewY") return {.b = std::tan(angle)};
    const Affine turn{std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle)};
    return a.size() == 1 ? turn : Affine{.e = a[1], .f = a[2]}.Times(turn).Times({.e = -a[1], .f = -a[2]});
}

constexpr std::pair<std::string_view, std::string_view> kNamedColors[] = {
    {"black", "#000000"},         {"silver", "#c0c0c0"},
    {"gray", "#808080"},          {"grey", "#808080"},
    {"white", "#ffffff"},         {"maroon", "#800000"},
    {"red", "#ff0000"},           {"purple", "#800080"},
    {"fuchsia", "#ff00ff"},       {"magenta", "#ff00ff"},
    {"green", "#008000"},         {"lime", "#00ff00"},
    {"olive", "#808000"},         {"yellow", "#ffff00"},
    {"navy", "#000080"},          {"blue", "#0000ff"},
    {"teal", "#008080"},          {"aqua", "#00ffff"},
    {"cyan", "#00ffff"},          {"orange", "#ffa500"},
    {"transparent", "#00000000"}, {"currentcolor", "currentColor"}};

std::optional<std::string> HexColor(std::string_view digits) {
    if (digits.find_first_not_of("0123456789abcdef") != digits.npos) return {};
    std::string color = "#";
    for (const char digit : digits) color.append(digits.size() <= 4 ? 2 : 1, digit);
    if (color.size() == 9 && color.ends_with("ff")) color.resize(7);
    return color.size() == 7 || color.size() == 9 ? std::optional(color) : std::nullopt;
}

std::optional<std::string> ChannelColor(std::string_view list) {
    constexpr std::string_view kBetween = ", \t\n\r";
    std::string digits;
    for (std::size_t first = 0; (first = list.find_first_not_of(kBetween, first)) != list.npos;) {
        const std::string_view piece = list.substr(first, list.find_first_of(kBetween, first) - first);
        first += piece.size();
        const std::optional<Length> length = ParseLength(piece, true, 100'000);
        if (!length || piece.ends_with("px")) return {};
        const bool isAlpha = digits.size() == 6;
        const double channel = length->percent ? length->value * 255 / 100 : length->value * (isAlpha ? 255 : 1);
        digits += fmt::format("{:02x}", int(std::clamp(std::floor(channel + 0.5), 0., 255.)));
    }
    return digits.size() >= 6 ? HexColor(digits) : std::nullopt;
}

// What stands between "name(" and ")".
std::optional<std::string_view> Inside(std::string_view text, std::string_view opening) {
    if (!text.starts_with(opening) || !text.ends_with(')')) return {};
    return text.substr(opening.size(), text.size() - opening.size() - 1);
}

}  // namespace

std::string_view Trim(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(kSpace), text.size()));
    return text.substr(0, text.find_last_not_of(kSpace) + 1);
}

// ---- Reading

std::optional<double> ParseNumber(std::string_view text, double limit) {
    Scanner scanner{text, limit};
    const std::optional<double> value = scanner.Number();
    return scanner.More() ? std::nullopt : value;
}

std::optional<Length> ParseLength(std::string_view text, bool allowPercent, double limit) {
    Scanner scanner{Trim(text), limit};
    const std::optional<double> value = scanner.Number();
    const bool percent = allowPercent && scanner.rest == "%";
    if (!value || !(percent || scanner.rest.empty() || scanner.rest == "px")) return {};
    return Length{*value, percent};
}

std::optional<std::vector<double>> ParseNumberList(std::string_view text, double limit) {
    std::vector<double> numbers;
    for (Scanner scanner{text, limit}; scanner.More();) {
        const std::optional<double> value = scanner.Number();
        if (!value || (scanner.Take(',') && !scanner.More())) return {};
        numbers.push_back(*value);
    }
    return numbers;
}

std::optional<std::vector<PathSegment>> ParsePath(std::string_view text, double limit) {
    std::vector<PathSegment> segments;
    char implied = 0;  // the command that numbers without a letter belong to
    for (Scanner scanner{text, limit}; scanner.More();) {
        const char command = ArgumentCount(scanner.rest[0]) ? scanner.Take(std::size_t(1))[0] : implied;
        if (!command || (segments.empty() && command != 'M' && command != 'm')) return {};
        if (!ReadArguments(scanner, segments.emplace_back(PathSegment{command, {}}))) return {};
        const bool closes = segments.back().args.empty();
        implied = closes ? 0 : command == 'M' ? 'L' : command == 'm' ? 'l' : command;
        if (!closes && scanner.Take(',') && (!scanner.More() || ArgumentCount(scanner.rest[0]))) return {};
    }
    return segments;
}

std::optional<std::vector<TransformStep>> ParseTransform(std::string_view text, double limit) {
    std::vector<TransformStep> steps;
    for (Scanner scanner{text, limit}; scanner.More(); scanner.Take(',')) {
        TransformStep& step = steps.emplace_back();
        step.name = scanner.Take(std::size_t(std::ranges::find_if_not(scanner.rest, IsLetter) - scanner.rest.begin()));
        if (!scanner.Take('(')) return {};
        while (!scanner.Take(')')) {
            if (!step.args.empty()) scanner.Take(',');
            const std::optional<double> value = scanner.Number();
            if (!value) return {};
            step.args.push_back(*value);
        }
        if (!IsTransform(step)) return {};
    }
    return steps;
}

Affine TransformMatrix(std::string_view text) {
    Affine matrix;
    if (const auto steps = ParseTransform(text))
        for (const TransformStep& step : *steps) matrix = matrix.Times(MatrixOf(step));
    return matrix;
}

// ---- Writing

std::string FormatNumber(double value) {
    const double thousandths = std::floor(value * 1000 + 0.5);
    if (thousandths == 0) return "0";
    std::string text = fmt::format("{:.3f}", thousandths / 1000);
    text.resize(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text;
}

std::string FormatNumberList(std::span<const double> numbers) {
    std::string text;
    for (const double number : numbers) text += (text.empty() ? "" : " ") + FormatNumber(number);
    return text;
}

std::string FormatPath(std::span<const PathSegment> segments) {
    std::string text;
    for (const PathSegment& segment : segments) text += segment.command + FormatNumberList(segment.args);
    return text;
}

std::string FormatTransform(std::span<const TransformStep> steps) {
    std::string text;
    for (const TransformStep& step : steps)
        text += (text.empty() ? "" : " ") + step.name + "(" + FormatNumberList(step.args) + ")";
    return text;
}

// ---- Colours and paints

std::optional<std::string> CanonicalColor(std::string_view text) {
    if (Trim(text) == "none") return "none";
    const std::string lower = InSmallLetters(Trim(text));
    if (lower.starts_with('#')) return HexColor(std::string_view(lower).substr(1));
    for (const auto& [name, color] : kNamedColors)
        if (name == lower) return std::string(color);
    for (const std::string_view opening : {"rgb(", "rgba("})
        if (const auto list = Inside(lower, opening)) return ChannelColor(*list);
    return {};
}

std::optional<std::string> CanonicalPaint(std::string_view text) {
    if (auto color = CanonicalColor(text)) return color;
    std::string_view target = Trim(Inside(Trim(text), "url(").value_or(""));
    if (target.size() >= 2 && target.front() == target.back() && (target[0] == '"' || target[0] == '\''))
        target = target.substr(1, target.size() - 2);
    if (!target.starts_with('#') || !IsValidId(target.substr(1))) return {};
    return fmt::format("url({})", target);
}

std::string_view ReferencedId(std::string_view paint) { return Inside(paint, "url(#").value_or(""); }

bool IsValidId(std::string_view id) {
    if (id.empty() || id.size() > 64 || !(IsLetter(id[0]) || id[0] == '_')) return false;
    return std::ranges::all_of(id, [](char c) { return IsLetter(c) || IsDigit(c) || c == '_' || c == '-' || c == '.'; });
}

uint32_t ColorValue(std::string_view color) {
    uint32_t value = 0;
    std::from_chars(color.data() + 1, color.data() + color.size(), value, 16);
    return color.size() == 7 ? value << 8 | 255 : value;
}

}  // namespace game::SvgSyntax
