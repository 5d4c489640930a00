#pragma once

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

namespace game {

inline std::vector<std::string> LinesOf(std::istream&& text) {
    std::vector<std::string> lines;
    for (std::string line; std::getline(text, line);) lines.push_back(std::move(line));
    return lines;
}

// Compares a text with that in matches/NAME.txt. After a change that means it, RENEW=1 writes that anew. Read what has changed before
// you keep it.
inline void ExpectAsOnRecord(std::string_view name, const std::string& now) {
    const std::string path = "tests/game/roam/matches/" + std::string(name) + ".txt";
    if (std::getenv("RENEW")) return void(std::ofstream(path) << now);
    const auto before = LinesOf(std::ifstream(path)), lines = LinesOf(std::istringstream(now));
    const auto [was, is] = std::ranges::mismatch(before, lines);
    if (was == before.end() && is == lines.end()) return;
    const auto test = testing::UnitTest::GetInstance()->current_test_info();
    const auto line = [](const auto& all, auto at) { return at == all.end() ? "(the end)" : *at; };
    ADD_FAILURE() << fmt::format(
        "{}:{}\n  is:  {}\n  was: {}\nIf you mean it: RENEW=1 ./test {}, and read what git diff shows", path,
        was - before.begin() + 1, line(lines, is), line(before, was), test->name());
}

}  // namespace game
