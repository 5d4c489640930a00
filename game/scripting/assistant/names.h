#pragma once

#include <string>
#include <string_view>
#include <vector>

// Words and names in texts of any kind: requests, documentation, scripts.
namespace game::AiNames {

// words of at least two of the letters A to Z; `withUnderscore`: underscores count as letters
std::vector<std::string_view> Words(std::string_view text, bool withUnderscore);

struct Member {
    std::string_view type, name;
};
std::vector<Member> MembersIn(std::string_view script);  // "Match.Play", wherever a script names one

std::vector<std::string> QuotedIn(std::string_view message);  // 'Match' or 'Match.Play'

std::string SplitCamelCase(std::string_view);  // "RedLight" is "Red Light"

}  // namespace game::AiNames
