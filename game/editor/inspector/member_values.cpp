#include "game/editor/inspector/member_values.h"

#include <fmt/format.h>

#include <charconv>
#include <cmath>

#include "game/framework/localization/culture.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

std::optional<float> TryParseInputNumber(std::string_view typed) {
    const auto first = typed.find_first_not_of(" \t"), last = typed.find_last_not_of(" \t");
    if (first == typed.npos) return {};
    std::string text(typed.substr(first, last - first + 1));
    if (text.starts_with('+')) text.erase(0, 1);
    const std::string& separator = Language::FormattingCulture().decimalSeparator;
    if (const auto at = text.find(separator); at != text.npos) text.replace(at, separator.size(), ".");

    float number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) return {};
    return number;
}

NumberRange NumberRange::For(const Member& member, float min, float max) {
    return {min, max, &member.Type() == &RecordOf<int>()};
}

float NumberRange::Fit(float number) const {
    const float within = std::clamp(number, std::min(min, max), std::max(min, max));
    return isInt ? std::nearbyint(within) : within;
}

std::optional<float> NumberRange::Typed(std::string_view text) const {
    const std::optional<float> number = TryParseInputNumber(text);
    return number ? std::optional(Fit(*number)) : number;
}

std::string NumberRange::Format(float number) const {
    if (isInt) return std::to_string(RoundToInt(number));
    std::string text = fmt::format("{:.2f}", number);
    if (const auto point = text.find('.'); point != text.npos)
        text.replace(point, 1, Language::FormattingCulture().decimalSeparator);
    return text;
}

Value NumberRange::Boxed(float number) const { return isInt ? Value(int(number)) : Value(number); }

float NumberOf(const Value& value) {
    if (const int* whole = value.As<int>()) return float(*whole);
    return value.As<float>() ? *value.As<float>() : 0;
}

Vec2 PairOf(const Value& value) { return value.As<Vec2>() ? *value.As<Vec2>() : Vec2(); }

std::vector<Value> ValuesOfChoices(const Member& member, const std::vector<std::string>& choices) {
    std::vector<Value> values;
    for (const std::string& choice : choices)
        values.push_back(&member.Type() == &RecordOf<int>() ? Value(int(values.size())) : Value(choice));
    return values;
}

int IndexOfChoice(const std::vector<Value>& values, const Value& held) {
    if (const auto found = std::ranges::find(values, held); found != values.end()) return int(found - values.begin());
    return held.As<int>() ? std::max(0, std::min(*held.As<int>(), int(values.size()) - 1)) : 0;
}

Colour ColorOf(const Value& value) {
    if (const Colour32* bytes = value.As<Colour32>()) return *bytes;
    return value.As<Colour>() ? *value.As<Colour>() : Colour();
}

Value ColorFor(const Member& member, Colour colour) {
    return &member.Type() == &RecordOf<Colour32>() ? Value(Colour32(colour)) : Value(colour);
}

ColorRules::ColorRules(const Member& member, const ColorOptions& options) {
    if (const auto* mark = member.Mark<ColorControlOptionsAttribute>()) ColorControlOptionsAttribute::operator=(*mark);
    if (!Near(options.defaultColor, Colour())) defaultColor = options.defaultColor;
    allowTransparency |= options.allowTransparency;
}

}  // namespace game
