#pragma once

#include <string>
#include <string_view>

namespace game {

// The beginning of a text, up to so many letters. None is cut in two.
inline std::string FirstLetters(std::string_view utf8, std::size_t count) {
    std::size_t end = 0;
    for (std::size_t letters = 0; end < utf8.size(); end++) {
        const bool begins = (uint8_t(utf8[end]) & 0xC0) != 0x80;
        if (begins && letters++ == count) break;
    }
    return std::string(utf8.substr(0, end));
}

}  // namespace game
