#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Letters of UTF-8 texts, and their length in UTF-16 units.
namespace engine::ui {

struct Letter {
    char32_t code;
    int bytes;

    int Units() const { return code > 0xFFFF ? 2 : 1; }
};
Letter FirstLetter(std::string_view);  // must not be called with an empty text. A damaged letter counts as one byte, U+FFFD

void Append(std::string&, char32_t);

// Byte at which this UTF-16 unit begins. For a unit in the middle of a letter: where the letter begins
std::size_t ByteAt(std::string_view, int unit);

}  // namespace engine::ui
