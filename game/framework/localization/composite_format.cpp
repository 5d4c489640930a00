#include "game/framework/localization/composite_format.h"

#include <charconv>
#include <cmath>
#include <cstdlib>

#include "engine/types/codec.h"
#include "engine/ui/text.h"

using namespace engine;

namespace game {
namespace {

std::string FormatArgument(const Value& value, std::string_view format, const CultureInfo& culture) {
    if (value.IsNone()) return {};
    if (const auto* date = value.As<DateTime>()) return FormatDate(*date, format.empty() ? "G" : format, culture);
    const Kind kind = value.Type()->GetKind();
    const bool isNumber = kind >= Kind::Int8 && kind <= Kind::Double;
    return isNumber && !format.empty() ? FormatNumber(value, format, culture) : value.Text();
}

bool Skip(std::string_view& text, char wanted) {
    if (!text.starts_with(wanted)) return false;
    text.remove_prefix(1);
    return true;
}

int TakeNumber(std::string_view& text) {
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc()) throw FormatError("An item of a text has no number");
    text.remove_prefix(std::size_t(end - text.data()));
    return number;
}

// Takes what follows an opening brace.
std::string TakeItem(std::string_view& text, std::span<const Value> arguments, const CultureInfo& culture) {
    const int index = TakeNumber(text);
    if (index < 0 || std::size_t(index) >= arguments.size()) throw FormatError("An item of a text has no argument");
    int width = 0;
    if (Skip(text, ',')) {
        while (Skip(text, ' ')) {
        }
        width = TakeNumber(text);
    }
    std::string_view format;
    if (Skip(text, ':')) {
        format = text.substr(0, text.find('}'));
        text.remove_prefix(format.size());
    }
    if (!Skip(text, '}')) throw FormatError("An item of a text does not end");

    std::string item = FormatArgument(arguments[std::size_t(index)], format, culture);
    const int missing = std::abs(width) - ui::Units(item);
    if (missing > 0) item.insert(width > 0 ? 0 : item.size(), std::size_t(missing), ' ');
    return item;
}

}  // namespace

std::string CompositeFormat(std::string_view phrase, std::span<const Value> arguments, const CultureInfo& culture) {
    std::string text;
    while (!phrase.empty()) {
        const std::size_t plain = std::min(phrase.find_first_of("{}"), phrase.size());
        text += phrase.substr(0, plain);
        phrase.remove_prefix(plain);
        if (phrase.starts_with("{{") || phrase.starts_with("}}")) {
            text += phrase[0];
            phrase.remove_prefix(2);
        } else if (Skip(phrase, '{')) {
            text += TakeItem(phrase, arguments, culture);
        } else if (!phrase.empty()) {
            throw FormatError("A text has a closing brace too many");
        }
    }
    return text;
}

}  // namespace game
