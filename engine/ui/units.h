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
Letter FirstLetter(std::string_view);  // not for an empty text. What is damaged counts as one byte, U+FFFD

void Append(std::string&, char32_t);

std::size_t ByteAt(std::string_view, int unit);  // in the middle of a letter: where it begins

}  // namespace engine::ui
