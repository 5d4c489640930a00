#include "engine/ui/units.h"

#include <algorithm>

#include "engine/ui/text.h"

namespace engine::ui {

Letter FirstLetter(std::string_view text) {
    constexpr Letter kDamaged{0xFFFD, 1};
    const auto first = uint8_t(text[0]);
    if (first < 0x80) return {first, 1};
    const int bytes = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    if (first < 0xC2 || first > 0xF4 || std::size_t(bytes) > text.size()) return kDamaged;
    char32_t code = first & (0x7F >> bytes);
    for (int i = 1; i < bytes; i++) {
        const auto next = uint8_t(text[std::size_t(i)]);
        if ((next & 0xC0) != 0x80) return kDamaged;
        code = code << 6 | (next & 0x3F);
    }
    constexpr char32_t kLeast[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool valid = code >= kLeast[bytes] && code <= 0x10FFFF && (code < 0xD800 || code > 0xDFFF);
    return valid ? Letter{code, bytes} : kDamaged;
}

void Append(std::string& text, char32_t code) {
    if (code < 0x80) {
        text += char(code);
        return;
    }
    const int rest = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
    constexpr char32_t kFirst[] = {0, 0xC0, 0xE0, 0xF0};
    text += char(kFirst[rest] | code >> (6 * rest));
    for (int i = rest - 1; i >= 0; i--) text += char(0x80 | (code >> (6 * i) & 0x3F));
}

std::size_t ByteAt(std::string_view text, int unit) {
    std::size_t at = 0;
    while (at < text.size()) {
        const Letter letter = FirstLetter(text.substr(at));
        if (unit < letter.Units()) break;
        unit -= letter.Units();
        at += std::size_t(letter.bytes);
    }
    return at;
}

int Units(std::string_view text) {
    int units = 0;
    while (!text.empty()) {
        const Letter letter = FirstLetter(text);
        units += letter.Units();
        text.remove_prefix(std::size_t(letter.bytes));
    }
    return units;
}

std::string_view FirstUnits(std::string_view text, int most) { return text.substr(0, ByteAt(text, std::max(most, 0))); }

}  // namespace engine::ui
