#include "engine/net/session/outbox.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

using std::chrono::seconds;

// One address sends to many connections that read nothing, over several connections of its own. Another address sends as
// much to each of them.
TEST(OutboxTest, WhatWaitsCountsForTheAddressThatSentIt) {
    std::vector<Outbox> slow(10);
    for (Outbox& outbox : slow) {
        for (int i = 0; i < 100; i++) outbox.Put(Bytes(1000), 1 + i % 2, "10.0.0.1");
        for (int i = 0; i < 30; i++) outbox.Put(Bytes(1000), 3, "10.0.0.3");
    }
    const auto beyond = [&] {
        WaitingData all;
        for (const Outbox& outbox : slow) outbox.CountIn(all);
        return all.BeyondBudget(600'000);
    };
    const std::vector<int> flooders = beyond();
    ASSERT_EQ(flooders.size(), 1u);
    EXPECT_NE(flooders.front(), 3);
    for (Outbox& outbox : slow) outbox.Forget(flooders.front());
    EXPECT_TRUE(beyond().empty());
}

TEST(OutboxTest, WhoeverIsFloodedStaysAsLongAsTheyTakeSomething) {
    Outbox flooded, stuck;
    const auto start = Outbox::Time() + seconds(1000);
    for (Outbox* outbox : {&flooded, &stuck})
        for (int i = 0; i < 10'000; i++) outbox->Put(Bytes(1000), 1);
    int taken = 0;
    for (int second = 0; second < 300; second++) {
        flooded.Take(5000, [&](const Bytes&) { taken++; });
        ASSERT_FALSE(flooded.IsTooSlow(start + seconds(second)));
        ASSERT_EQ(stuck.IsTooSlow(start + seconds(second)), second > 0 && second % 60 == 0);
    }
    EXPECT_EQ(taken, 1500);
}

}  // namespace
}  // namespace engine
