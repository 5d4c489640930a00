#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>

namespace game {

// Compares a text with that in matches/NAME.txt. After a change that means it, RENEW=1 writes that anew. Read what has changed before
// you keep it.
inline void ExpectAsOnRecord(std::string_view name, const std::string& now) {
    const std::string path = "tests/game/roam/matches/" + std::string(name) + ".txt";
    if (std::getenv("RENEW")) return void(std::ofstream(path) << now);
    std::ostringstream before;
    before << std::ifstream(path).rdbuf();
    EXPECT_EQ(before.str(), now) << path << " says otherwise. If you mean it, see on_record.h";
}

}  // namespace game
