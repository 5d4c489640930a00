#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace game {

// For showing texts that players wrote: nothing in the result can act as a tag.
std::string EscapeRichText(std::string_view);

// The names in quotes, for a message, which has no room for dozens.
std::string ListForMessage(const std::vector<std::string>& names);

std::string InCapitals(std::string_view);  // in all alphabets
int CountLetters(std::string_view);        // and not bytes: letters of other languages have several

std::string ReplaceInvalidFileNameChars(std::string_view, std::string_view replacement = {});

// A search box: split what was typed once, then try each item. All words must occur; the case of letters does not matter.
std::vector<std::string> GetWords(std::string_view typed);
bool MatchesFilter(std::string_view text, std::span<const std::string> words);

}  // namespace game
