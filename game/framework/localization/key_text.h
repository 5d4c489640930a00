#pragma once

#include <concepts>
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

namespace game {

// A text that never changes and costs nothing to pass on: it points at a literal, or shares what was made at run time.
class KeyText {
public:
    KeyText() = default;  // null, which is not the same as empty
    KeyText(std::nullptr_t) {}
    template <std::size_t N> KeyText(const char (&literal)[N]) : view_(literal) {}
    template <std::size_t N> KeyText(char (&buffer)[N]) : KeyText(std::string(buffer)) {}
    template <std::same_as<const char*> P> KeyText(const P& text)
        : KeyText(text ? std::string_view(text) : std::string_view()) {}
    KeyText(std::string text) : owned_(std::make_shared<const std::string>(std::move(text))), view_(*owned_) {}
    KeyText(std::string_view text) : KeyText(text.data() ? KeyText(std::string(text)) : KeyText()) {}

    bool IsNull() const { return !view_.data(); }
    std::string_view View() const { return view_; }
    KeyText Trimmed() const;

    friend bool operator==(const KeyText& a, const KeyText& b) { return a.IsNull() == b.IsNull() && a.view_ == b.view_; }
    friend auto operator<=>(const KeyText& a, const KeyText& b) {
        return a.IsNull() || b.IsNull() ? b.IsNull() <=> a.IsNull() : a.view_ <=> b.view_;
    }

private:
    std::shared_ptr<const std::string> owned_;
    std::string_view view_;
};

}  // namespace game
