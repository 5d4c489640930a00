#pragma once

#include <random>
#include <span>
#include <string>
#include <string_view>

namespace game::Tests {

// Damages a file in a few places. Most changes put a nasty value in place of a number, so that the file stays readable and
// gets further than the parser.
inline std::string Mutated(std::string text, std::mt19937& random, std::span<const std::string_view> nasty) {
    for (int changes = 1 + int(random() % 4); changes > 0; changes--) {
        const std::size_t at = random() % text.size(), number = text.find_first_of("0123456789", at);
        const std::size_t kind = random() % 16, length = random() % 24;
        if (kind == 0) text[at] = char(random());
        else if (kind == 1) text.erase(at, length);
        else if (kind == 2) text.insert(at, text.substr(random() % text.size(), length));
        else if (number != text.npos)
            text.replace(number, text.find_first_not_of("0123456789.", number) - number, nasty[random() % nasty.size()]);
    }
    return text;
}

inline std::string Times(int count, std::string_view piece) {
    std::string text;
    while (count-- > 0) text += piece;
    return text;
}

}  // namespace game::Tests
