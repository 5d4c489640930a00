#include "game/scripting/assistant/names.h"

#include <algorithm>
#include <string>

namespace game::AiNames {
namespace {

constexpr bool IsCapital(char c) { return c >= 'A' && c <= 'Z'; }
constexpr bool IsSmall(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); }
constexpr bool IsInName(char c) { return IsCapital(c) || IsSmall(c) || c == '_'; }

// The next name in a text. `at` moves to its end.
std::string_view NextName(std::string_view text, std::size_t& at, auto isPart) {
    while (at < text.size() && !isPart(text[at])) at++;
    const std::size_t begin = at;
    while (at < text.size() && isPart(text[at])) at++;
    return text.substr(begin, at - begin);
}

}  // namespace

std::vector<std::string_view> Words(std::string_view text, bool withUnderscore) {
    const auto isPart = [&](char c) { return IsCapital(c) || IsSmall(c) || (withUnderscore && c == '_'); };
    std::vector<std::string_view> words;
    for (std::size_t at = 0; at < text.size();)
        if (const std::string_view word = NextName(text, at, isPart); word.size() >= 2) words.push_back(word);
    return words;
}

std::vector<Member> MembersIn(std::string_view script) {
    std::vector<Member> members;
    for (std::size_t at = 0; at < script.size();) {
        const std::string_view type = NextName(script, at, IsInName);
        if (type.empty() || !IsCapital(type[0]) || at + 1 >= script.size() || script[at] != '.' ||
            !IsInName(script[at + 1]) || (script[at + 1] >= '0' && script[at + 1] <= '9'))
            continue;
        members.push_back({type, NextName(script, ++at, IsInName)});
    }
    return members;
}

std::vector<std::string> QuotedIn(std::string_view message) {
    std::vector<std::string> names;
    for (std::size_t at = message.find('\''); at != message.npos; at = message.find('\'', at + 1)) {
        const std::string_view rest = message.substr(at + 1), name = rest.substr(0, rest.find('\''));
        const bool isName = !name.empty() && name.size() < rest.size() && std::ranges::count(name, '.') <= 1 &&
                            std::ranges::all_of(
                                name, [](char c) { return IsInName(c) || c == '.'; }) &&
                            !(name[0] >= '0' && name[0] <= '9') && name[0] != '.' && name.back() != '.';
        if (isName) names.emplace_back(name);
    }
    return names;
}

std::string SplitCamelCase(std::string_view name) {
    std::string split;
    for (const char c : name) {
        if (!split.empty() && IsCapital(c) && IsSmall(split.back())) split += ' ';
        split += c;
    }
    return split;
}

}  // namespace game::AiNames
