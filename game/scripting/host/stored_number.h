#pragma once

#include <charconv>
#include <optional>

#include "game/framework/util/trim.h"

namespace game {

// An int or a float as settings and storage keep them. Blanks around it and a plus are allowed.
template <class Number> std::optional<Number> StoredNumber(std::string_view text) {
    text = Trim(text);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Number number{};
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    return error == std::errc() && end == text.end() ? std::optional(number) : std::nullopt;
}

}  // namespace game
