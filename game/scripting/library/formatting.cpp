#include "game/scripting/library/formatting.h"

#include <algorithm>

#include "game/framework/localization/composite_format.h"
#include "game/scripting/diagnostic.h"
#include "game/scripting/vm/errors.h"

namespace game::scripting {
namespace {

constexpr std::size_t kLongestFormat = 200;
constexpr int kLargestNumber = 1'000'000;  // the largest number in an item

[[noreturn]] void RaiseFormat() { Raise("FormatException", "Input string was not in a correct format."); }

bool IsDigit(char16_t letter) { return letter >= '0' && letter <= '9'; }

bool Skip(std::u16string_view& text, char16_t wanted) {
    if (!text.starts_with(wanted)) return false;
    text.remove_prefix(1);
    return true;
}

int TakeNumber(std::u16string_view& text) {
    if (text.empty() || !IsDigit(text[0])) RaiseFormat();
    int number = 0;
    for (; !text.empty() && IsDigit(text[0]); text.remove_prefix(1))
        if ((number = number * 10 + (text[0] - '0')) > kLargestNumber) RaiseFormat();
    return number;
}

// Takes what follows an opening brace.
void AppendItem(TextBuilder& text, std::u16string_view& phrase, std::span<const StackSlot> values) {
    const std::size_t index = std::size_t(TakeNumber(phrase));
    int width = 0;
    bool toLeft = false;
    if (Skip(phrase, ',')) {
        phrase.remove_prefix(std::min(phrase.find_first_not_of(' '), phrase.size()));
        toLeft = Skip(phrase, '-');
        width = TakeNumber(phrase);
    }
    const std::u16string_view format = Skip(phrase, ':') ? phrase.substr(0, phrase.find('}')) : u"";
    phrase.remove_prefix(format.size());
    if (index >= values.size() || !Skip(phrase, '}')) RaiseFormat();

    const StackSlot item = FormatValue(values[index], format);
    const int64_t missing = width - int64_t(item.As<TextCell>()->text.size());
    if (!toLeft) text.Repeat(' ', missing);
    text.Append(item);
    if (toLeft) text.Repeat(' ', missing);
}

}  // namespace

StackSlot FormatValue(const StackSlot& value, std::u16string_view format) {
    if (format.empty() || !value.IsNumeric()) return TextOf(value);
    const bool isStandard = format[0] >= 'A' && std::ranges::all_of(format.substr(1), IsDigit);
    if (format.size() > (isStandard ? 3 : kLongestFormat)) RaiseFormat();
    Budget::Work(200 + format.size() * 4);

    std::u16string_view digits = format.substr(1);
    if (isStandard && (format[0] == 'G' || format[0] == 'R') && digits.empty()) return TextOf(value);
    if (isStandard && (format[0] == 'X' || format[0] == 'x') && value.IsInt()) {
        const uint64_t bits = value.tag == ValueTag::I32 ? uint32_t(value.i64) : uint64_t(value.i64);
        const int width = digits.empty() ? 1 : std::max(1, TakeNumber(digits));
        return MakeText(fmt::format(fmt::runtime(format[0] == 'X' ? "{:0{}X}" : "{:0{}x}"), bits, width));
    }
    return MakeText(FormatNumber(ToValue(value), ToUtf8(format)));
}

void AppendFormat(TextBuilder& text, std::u16string_view phrase, std::span<const StackSlot> values) {
    while (!phrase.empty()) {
        const std::u16string_view plain = phrase.substr(0, phrase.find_first_of(u"{}"));
        text.Append(plain);
        phrase.remove_prefix(plain.size());
        if (phrase.starts_with(u"{{") || phrase.starts_with(u"}}")) {
            text.Append(phrase.substr(0, 1));
            phrase.remove_prefix(2);
        } else if (Skip(phrase, '{')) {
            AppendItem(text, phrase, values);
        } else if (!phrase.empty()) {
            RaiseFormat();
        }
    }
}

}  // namespace game::scripting
