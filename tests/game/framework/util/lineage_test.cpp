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

TEST(LineageTest, ForgetsOnlyWhatIsLongPast) {
    Lineage level;
    for (int state = 0; state < 1200; state++) level.GoOnTo(std::to_string(state));
    EXPECT_EQ(level.past.size(), 1000u);
    EXPECT_TRUE(level.Knows("1198"));
    EXPECT_FALSE(level.Knows("5"));
}

}  // namespace
}  // namespace game
