#include <gtest/gtest.h>

#include "game/multiplayer/rooms/gamemodes.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/truck/follower.h"
#include "tests/engine/core/logged.h"

using namespace engine;

namespace game {
namespace {

constexpr PlayerRef kSender{3};

Bytes Counting(std::size_t size) {
    Bytes bytes(size);
    for (std::size_t i = 0; i < size; i++) bytes[i] = std::byte(i % 251);
    return bytes;
}
std::vector<Bytes> Blocks(std::size_t size) {
    return ReliableDataBlock::Cut(kSender, ReliableDataType::TruckSpawn, Counting(size));
}

TEST(ReliableDataTest, SetsOfEverySizeComeBackWhole) {
    for (const std::size_t size : {1, 1000, 1001, 256'000}) {
        std::vector<Bytes> blocks = Blocks(size);
        std::reverse(blocks.begin() + 1, blocks.end());
        Reassembly reassembly;
        std::optional<ReliableDataSet> set;
        for (const Bytes& block : blocks) {
            EXPECT_FALSE(set);
            set = reassembly.ReceiveReliableDataBlock(kSender, block, 0);
        }
        EXPECT_EQ(set.value().GetAllContentBytes(), Counting(size));
    }
    const Logged log;
    EXPECT_TRUE(Blocks(256'001).empty());
}

TEST(ReliableDataTest, WhatIsMalformedCompletesNothing) {
    const std::vector<Bytes> good = Blocks(2001);
    const auto with = [](Bytes block, std::size_t at, int value) { return block[at] = std::byte(value), block; };
    const std::pair<std::vector<Bytes>, const char*> cases[] = {
        {{Bytes(6)}, "malformed reliable payload"},
        {{with(Blocks(1)[0], 0, 0)}, "malformed reliable payload"},  // sent in another player's name
        {{with(Blocks(1)[0], 3, 0)}, "invalid data set size 0"},
        {{with(good[0], 6, 1)}, "invalid data set size"},
        {{good[0], good[1], good[1]}, "duplicate block 1"},
        {{good[0], good[1], good[0], good[2]}, "Discarded incomplete TruckSpawn"},
        {{good[0], good[1], with(good[1], 2, 2), good[2]}, "more bytes than advertised"},
    };
    for (const auto& [blocks, warning] : cases) {
        const Logged log;
        Reassembly reassembly;
        for (const Bytes& block : blocks) EXPECT_FALSE(reassembly.ReceiveReliableDataBlock(kSender, block, 0)) << warning;
        EXPECT_TRUE(log.messages.contains(warning)) << warning;
    }
}

TEST(ReliableDataTest, AnUnfinishedSetGoesHalfAMinuteAfterItsFirstBlock) {
    const Logged log;
    Reassembly reassembly;
    reassembly.ReceiveReliableDataBlock(kSender, Blocks(2001)[0], 100);
    reassembly.ReceiveReliableDataBlock(kSender, Blocks(2001)[1], 125);
    EXPECT_EQ(reassembly.EvictStaleReassemblyBuffers(129), 0);
    EXPECT_EQ(reassembly.EvictStaleReassemblyBuffers(130), 1);
}

TEST(JoinCodeTest, BeginsWithTheLowestBits) {
    EXPECT_EQ(FusionLauncher::DeriveJoinCode(""), "AAAAA");
    // 97 * 31 + 98 = 1 + 32 + 3 * 1024, which are the letters' numbers.
    EXPECT_EQ(FusionLauncher::DeriveJoinCode("ab"), "BBDAA");
}

// A copy of another player's truck stands still, and hears again and again that the truck is further ahead. Returns where
// the copy is after so many seconds.
float Followed(float told, double seconds, bool localDriver = false, float crash = 0) {
    Follower follower;
    follower.StartCollisionWindow(0, crash);
    Follower::Motion own;
    for (double now = 0; now < seconds; now += 0.02) follower.FollowPose(own, {{told, 0, 0}}, {now, 0.02f, 0, localDriver});
    return own.position.x;
}

TEST(FollowerTest, LeavesSmallErrorsGlidesOverLargeOnesAndJumpsAtLast) {
    EXPECT_EQ(Followed(0.45f, 2), 0);
    EXPECT_NEAR(Followed(5, 2), 4.5f, 0.01f);
    EXPECT_NEAR(Followed(5, 4, true), 3.5f, 0.01f);
    EXPECT_NEAR(Followed(100, 0.39), 16, 0.01f);  // it moves with 40 m/s
    EXPECT_EQ(Followed(100, 0.55), 100);
    EXPECT_LT(Followed(100, 0.55, true), 11);  // a truck with a driver in this game is never moved
    EXPECT_LT(Followed(5, 0.1, false, 1), 0.1f);
}

TEST(FollowerTest, TrucksThatStayInTouchAreCorrectedNonetheless) {
    Follower follower;
    auto touchUntil = [&, now = 0.0](double end) mutable {
        for (; now < end; now += 0.02) follower.StartCollisionWindow(now, 0.3f);
        return follower.CorrectionStrength(now);
    };
    EXPECT_LT(touchUntil(0.1), 0.3f);
    EXPECT_GT(touchUntil(0.9), 0.8f);
    EXPECT_EQ(touchUntil(1.3), 1);
    EXPECT_LT(touchUntil(1.7), 0.3f);  // and then it starts again
}

TEST(FusionGamemodesTest, APlayersLevelSaysHowManyCanStartThere) {
    const std::tuple<const char*, int, int> cases[] = {
        {"freestyle", 2, 4}, {"freestyle", 6, 6}, {"freestyle", 12, 8}, {"dragrace", 2, 8}, {"scripted", 1, 8}};
    for (const auto& [mode, says, most] : cases) EXPECT_EQ(FusionGamemodes::Get(mode).MaxPlayersFor(says), most) << mode;
}

}  // namespace
}  // namespace game
