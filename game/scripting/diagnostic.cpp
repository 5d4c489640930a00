#include "game/scripting/diagnostic.h"

#include <fmt/format.h>

#include <bit>
#include <cstdint>
#include <utility>

namespace game {

std::string SourceLocation::ToString() const {
    return fmt::format("{}({},{})", sourceName ? *sourceName : "<script>", line, column);
}

std::string ScriptDiagnostic::ToString() const {
    constexpr std::string_view severities[] = {"hidden", "info", "warning", "error"};
    return fmt::format("{}: {} {}: {}", location.ToString(), severities[std::to_underlying(severity)], code, message);
}

std::string ToUtf8(std::u16string_view text) {
    std::string bytes;
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t c = text[i];
        if ((c & 0xFC00) == 0xD800 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00)
            c = 0x10000 + ((c & 0x3FF) << 10) + (text[++i] & 0x3FF);
        else if ((c & 0xF800) == 0xD800) c = 0xFFFD;

        constexpr unsigned leads[] = {0, 0xC0, 0xE0, 0xF0};
        int tail = (c >= 0x80) + (c >= 0x800) + (c >= 0x10000);
        bytes += char(leads[tail] | c >> 6 * tail);
        while (tail--) bytes += char(0x80 | (c >> 6 * tail & 0x3F));
    }
    return bytes;
}

std::u16string ToUtf16(std::string_view bytes) {
    std::u16string text;
    text.reserve(bytes.size());
    for (size_t i = 0; i < bytes.size();) {
        const int ones = std::countl_one(uint8_t(bytes[i]));
        char32_t c = bytes[i++] & 0x7F >> ones;
        int missing = ones - 1;
        for (; missing > 0 && i < bytes.size() && (bytes[i] & 0xC0) == 0x80; --missing) c = c << 6 | (bytes[i++] & 0x3F);

        if (ones == 1 || ones > 4 || missing > 0 || c > 0x10FFFF) text += u'\uFFFD';
        else if (c < 0x10000) text += char16_t(c);
        else text += {char16_t(0xD7C0 + (c >> 10)), char16_t(0xDC00 + (c & 0x3FF))};
    }
    return text;
}

}  // namespace game
