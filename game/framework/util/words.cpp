#include "game/framework/util/words.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "engine/ui/capitals.h"
#include "engine/ui/units.h"

using namespace engine;

namespace game {
namespace {

template <class F> void EachLetter(std::string_view text, F visit) {
    while (!text.empty()) {
        const ui::Letter letter = ui::FirstLetter(text);
        visit(letter.code, text.substr(0, std::size_t(letter.bytes)));
        text.remove_prefix(std::size_t(letter.bytes));
    }
}

bool IsSpace(char32_t c) {
    return c == ' ' || (c >= 9 && c <= 13) || c == 0x85 || c == 0xA0 || c == 0x1680 || (c >= 0x2000 && c <= 0x200A) ||
           c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F || c == 0x3000;
}

}  // namespace

std::string ListForMessage(const std::vector<std::string>& names) {
    constexpr std::size_t kNamed = 8;
    std::string list;
    for (const std::string& name : names | std::views::take(kNamed))
        list += (list.empty() ? "\"" : ", \"") + EscapeRichText(name) + "\"";
    return names.size() > kNamed ? list + ", +" + std::to_string(names.size() - kNamed) : list;
}

std::string InCapitals(std::string_view text) {
    std::string capitals;
    EachLetter(text, [&](char32_t letter, std::string_view) { ui::Append(capitals, ui::Capital(letter)); });
    return capitals;
}

std::string EscapeRichText(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        if (c == '<') escaped += "‹";
        else if (c == '>') escaped += "›";
        else escaped += c;
    }
    return escaped;
}

int CountLetters(std::string_view text) {
    return int(std::ranges::count_if(text, [](char byte) { return (byte & 0xC0) != 0x80; }));
}

std::string ReplaceInvalidFileNameChars(std::string_view name, std::string_view replacement) {
    std::string valid;
    for (const char c : name) {
        // Also replaces characters that other systems don't allow
        if (uint8_t(c) < ' ' || std::string_view("\"<>|:*?\\/").contains(c)) valid += replacement;
        else valid += c;
    }
    return valid;
}

std::vector<std::string> GetWords(std::string_view typed) {
    std::vector<std::string> words;
    bool within = false;
    EachLetter(typed, [&](char32_t letter, std::string_view bytes) {
        if (IsSpace(letter)) return void(within = false);
        if (!std::exchange(within, true)) words.emplace_back();
        words.back() += bytes;
    });
    return words;
}

bool MatchesFilter(std::string_view text, std::span<const std::string> words) {
    const std::string capitals = InCapitals(text);
    return std::ranges::all_of(words, [&](const std::string& word) { return capitals.contains(InCapitals(word)); });
}

}  // namespace game
