#include "game/modes/roam/events/tag.h"

#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

using Flag = FreeroamParticipantFlags;

class TagTest : public EventTable {
protected:
    TagMode tag;

    void MakeIt(int slot) {
        for (EventParticipant& one : participants) one.SetFlag(Flag::IsIt, false);
        At(slot).SetFlag(Flag::IsIt);
    }
};

TEST_F(TagTest, FreeTrucksScoreInTheRingAndItScoresByTagging) {
    const int it = Join({0, 0, 0}), free = Join({20, 0, 0}), outside = Join({60, 0, 0});
    Begin(tag);
    MakeIt(it);
    Play(tag, 4.1);
    EXPECT_EQ(At(free).score, 4);
    EXPECT_EQ(At(outside).score, 0);
    EXPECT_EQ(At(it).score, 0);

    trucks[free].position = {4, 3.6f, 0};  // too high to be touched
    Play(tag, 0.2);
    EXPECT_TRUE(At(it).Has(Flag::IsIt));
    trucks[free].position = {4, 0, 0};
    Play(tag, 0.1);
    EXPECT_TRUE(At(free).Has(Flag::IsIt));
    EXPECT_FALSE(At(it).Has(Flag::IsIt));
    EXPECT_EQ(At(it).score, 5);
    ASSERT_EQ(effects.size(), 1u);
    EXPECT_EQ(effects[0].a, it);
    EXPECT_EQ(effects[0].b, free);

    Play(tag, 3.8);  // the player can't tag back yet
    EXPECT_TRUE(At(free).Has(Flag::IsIt));
    Play(tag, 0.4);
    EXPECT_TRUE(At(it).Has(Flag::IsIt));
}

TEST_F(TagTest, TheBountyLosesPointsToWhoTagsIt) {
    struct Case {
        int leader, second, stolen;  // tenths
    };
    for (const Case c : {Case{99, 0, 0}, Case{100, 0, 50}, Case{250, 100, 50}, Case{250, 250, 0}}) {
        participants = {}, trucks.clear(), effects.clear();
        const int it = Join({0, 0, 0}), leader = Join({60, 0, 0}), second = Join({-60, 0, 0});
        Begin(tag);
        MakeIt(it);
        At(leader).aux = c.leader, At(second).aux = c.second;
        Play(tag, 3.1);
        trucks[leader].position = {5, 0, 0};
        Play(tag, 0.05);
        EXPECT_EQ(At(leader).aux, c.leader - c.stolen) << c.leader << " " << c.second;
        EXPECT_EQ(At(it).aux, 50 + c.stolen) << c.leader << " " << c.second;
    }
}

TEST_F(TagTest, SomebodyIsAlwaysIt) {
    const int a = Join({0, 0, 0}), b = Join({30, 0, 0}), c = Join({-30, 0, 0});
    Begin(tag);
    MakeIt(a);
    At(b).aux = 10;
    At(a).SetFlag(Flag::Away);
    Play(tag, 0.1);
    EXPECT_TRUE(At(b).Has(Flag::IsIt));  // the leader
    At(c).SetFlag(Flag::IsIt);
    Play(tag, 0.1);
    EXPECT_FALSE(At(c).Has(Flag::IsIt));
}

}  // namespace
}  // namespace game
