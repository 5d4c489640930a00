#pragma once

#include <string>
#include <string_view>

namespace game {

// For names of files, keys and the like: A to Z become small, and letters of other alphabets stay.
inline std::string InSmallLetters(std::string_view text) {
    std::string small(text);
    for (char& letter : small)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return small;
}

}  // namespace game
