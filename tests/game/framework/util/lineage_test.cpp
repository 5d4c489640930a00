#include "game/framework/util/lineage.h"

#include <gtest/gtest.h>

namespace game {
namespace {

Lineage Made(std::initializer_list<const char*> states) {
    Lineage made;
    for (const char* state : states) made.GoOnTo(state);
    return made;
}

TEST(LineageTest, TellsWhichCopyHasGoneOn) {
    const struct {
        const char* what;
        Lineage later, earlier;
        bool hasGoneOn;
    } cases[] = {{"the same", Made({"a", "b"}), Made({"a", "b"}), true},
                 {"gone on from it", Made({"a", "b", "c"}), Made({"a"}), true},
                 {"older", Made({"a"}), Made({"a", "b"}), false},
                 {"went another way", Made({"a", "c"}), Made({"a", "b"}), false},
                 {"went back to what it was", Made({"a", "b", "a"}), Made({"a", "b"}), true},
                 {"nothing is known of the other", Made({"a"}), Made({}), false},
                 {"nothing is known of both", Made({}), Made({}), false}};
    for (const auto& each : cases) EXPECT_EQ(each.later.HasGoneOnFrom(each.earlier), each.hasGoneOn) << each.what;
}

TEST(LineageTest, ForgetsAndSendsTheLatestLast) {
    const auto nameOf = [](int state) { return std::to_string(1'000'000'000'000'000 + state); };
    Lineage level;
    for (int state = 0; state < 9000; state++) level.GoOnTo(nameOf(state));
    EXPECT_TRUE(level.Knows(nameOf(5500)));
    EXPECT_FALSE(level.Knows(nameOf(5)));
    level.past.insert(level.past.begin(), 100, "an older version of the game had longer ones");
    const std::string text = level.PastText();
    EXPECT_LE(text.size(), 65'536u) << "the server cuts off the end";
    EXPECT_TRUE(text.ends_with(nameOf(8998)));
}

}  // namespace
}  // namespace game
