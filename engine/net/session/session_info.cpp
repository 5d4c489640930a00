#include "engine/net/session/session_info.h"

#include <charconv>

namespace engine {

std::string SessionProperty::Text() const {
    return IsText() ? std::get<std::string>(value_) : std::to_string(std::get<int>(value_));
}

std::optional<int> SessionProperty::Int() const {
    if (!IsText()) return std::get<int>(value_);
    const std::string& text = std::get<std::string>(value_);
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return number;
}

}  // namespace engine
