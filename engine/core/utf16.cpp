#include "engine/core/utf16.h"

#include <bit>

namespace engine {

static constexpr char32_t kReplacement = 0xFFFD;

static char32_t TakeLetter(std::string_view& text) {
    const auto first = static_cast<unsigned char>(text[0]);
    const int length = std::countl_one(first);
    text.remove_prefix(1);
    if (length == 0) return first;
    if (length == 1 || length > 4) return kReplacement;
    char32_t letter = first & (0x7Fu >> length);
    for (int i = 1; i < length; i++, text.remove_prefix(1)) {
        if (text.empty() || (text[0] & 0xC0) != 0x80) return kReplacement;
        letter = letter << 6 | char32_t(text[0] & 0x3F);
    }
    return letter <= 0x10FFFF ? letter : kReplacement;
}

std::u16string ToUtf16(std::string_view utf8) {
    std::u16string units;
    while (!utf8.empty()) {
        const char32_t letter = TakeLetter(utf8);
        if (letter < 0x10000) units += char16_t(letter);
        else units += {char16_t(0xD7C0 + (letter >> 10)), char16_t(0xDC00 + (letter & 0x3FF))};
    }
    return units;
}

}  // namespace engine
