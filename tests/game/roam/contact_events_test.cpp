#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

using Flag = FreeroamParticipantFlags;

class RoamContactTest : public CatalogEventTable {
protected:
    void Step() { Play(1 / 32.0); }
};

TEST_F(RoamContactTest, RammingTakesArmourBySpeedAndWhoHasNoneIsRebuilt) {
    struct Case {
        float a, b;          // the speed of each truck towards the other, in m/s
        int aLoses, bLoses;  // the armour that each truck loses
    };
    for (const Case c : {Case{5.9f, 0, 0, 0}, Case{6, 0, 0, 8}, Case{10, 0, 0, 17}, Case{3, 3, 0, 0}, Case{10, 10, 23, 23},
                         Case{60, 0, 0, 45}}) {
        participants = {}, trucks.clear();
        const int a = Join({0, 0, 0}), b = Join({5, 0, 0});
        Begin(FreeroamEventType::DestructionDerby);
        trucks[a].velocity = {c.a, 0, 0}, trucks[b].velocity = {-c.b, 0, 0};
        Step();
        EXPECT_EQ(At(a).aux, 100 - c.aLoses) << c.a;
        EXPECT_EQ(At(b).aux, 100 - c.bLoses) << c.a;
        EXPECT_EQ(At(a).score, c.bLoses) << c.a;
        DespawnAllObjectives();
    }
    participants = {}, trucks.clear();
    const int a = Join({0, 0, 0}), b = Join({5, 0, 0});
    Begin(FreeroamEventType::DestructionDerby);
    trucks[a].velocity = {60, 0, 0};
    Play(2);  // hits count once in 0.75 s, and double against the leader
    EXPECT_EQ(At(a).score, 100 + 50);
    EXPECT_EQ(mode->ResultText(At(a)), "150 PTS · 1 WRECKS");
    EXPECT_EQ(At(b).aux, 0);
    trucks[a].velocity = {};
    Play(4);
    EXPECT_EQ(At(b).aux, 100);
    trucks[a].velocity = {60, 0, 0};
    Play(1);
    EXPECT_EQ(At(b).aux, 100);  // the next hit doesn't count yet
}

TEST_F(RoamContactTest, TheArenaTakesTheArmourOfWhoLeavesIt) {
    const int a = Join({0, 0, 0});
    Join({10, 0, 0});
    Begin(FreeroamEventType::DestructionDerby);
    trucks[a].position = {37, 0, 0};
    Play(2.05);
    EXPECT_NEAR(At(a).aux, 100 - 3 * 10, 3);
    Play(5);
    EXPECT_EQ(At(a).aux, 0);
}

TEST_F(RoamContactTest, WhoPushesAnotherOutOfTheRingWinsALifeBack) {
    const int a = Join({0, 0, 0}), b = Join({4, 0, 0}), c = Join({-15, 0, 0});
    Begin(FreeroamEventType::SumoRing);
    At(a).aux = 1;
    Play(1.1);
    trucks[b].position = {25.5f, 0, 0};  // at the edge of the arena
    Step();
    EXPECT_EQ(At(b).aux, 0);
    trucks[b].position = {25.6f, 0, 0};
    Step();
    EXPECT_EQ(At(b).aux, 1);
    EXPECT_EQ(At(a).aux, 0);
    EXPECT_EQ(At(a).score, 1);
    EXPECT_LT(Length(trucks[b].position), 24);  // it was pushed back inside

    trucks[c].position = {60, 0, 0};  // this truck left the arena by itself
    for (int i = 0; i < 3; i++) Step(), trucks[c].position = {60, 0, 0}, Play(8.1);
    EXPECT_TRUE(At(c).Has(Flag::Eliminated));
    EXPECT_EQ(At(a).score, 1);
    EXPECT_LT(At(c).standing, At(b).standing);
    EXPECT_FALSE(mode->IsComplete(*this));
    At(b).SetFlag(Flag::Away);
    EXPECT_TRUE(mode->IsComplete(*this));
}

TEST_F(RoamContactTest, BotsBrakeBeforeTheEdgeOfTheRing) {
    const int bot = Join({0, 0, 0}, true);
    Join({18, 0, 0});
    Begin(FreeroamEventType::SumoRing);
    const auto fastest = [&](float x, float speed) {
        trucks[bot].position.x = x, trucks[bot].velocity.x = speed;
        return mode->GetBotTarget(*this, At(bot)).fastest;
    };
    EXPECT_GT(fastest(0, 15), 15);
    EXPECT_LT(fastest(15, 15), 12);
    EXPECT_GT(fastest(15, -15), 15);  // it drives inwards
}

TEST_F(RoamContactTest, ShovesReachAllAroundAndNotTooOften) {
    enum { kShove = 1 };
    const int a = Join({0, 0, 0}), b = Join({10, 0, 0}), c = Join({0, 0, 10.1f});
    Begin(FreeroamEventType::SumoRing);
    mode->OnParticipantAction(*this, a, kShove, 0);
    mode->OnParticipantAction(*this, a, kShove, 0);
    ASSERT_EQ(effects.size(), 1u);
    EXPECT_EQ(effects[0].b, 1 << b);
    EXPECT_EQ(At(c).aux2, 0);
    Play(7.9);
    mode->OnParticipantAction(*this, a, kShove, 0);
    EXPECT_EQ(effects.size(), 1u);
    Play(0.2);
    mode->OnParticipantAction(*this, a, kShove, 0);
    EXPECT_EQ(effects.size(), 2u);
}

TEST_F(RoamContactTest, TheFlagIsCarriedStolenAndDelivered) {
    enum { kDropZone = 1 };
    const int a = Join({4.1f, 0, 0}), b = Join({100, 0, 0});
    Begin(FreeroamEventType::CaptureTheFlag);
    SetModePoint(kDropZone, {0, 0, 90});
    Step();
    EXPECT_FALSE(At(a).Has(Flag::IsIt));
    trucks[a].position = {4, 0, 0};
    Step();
    EXPECT_TRUE(At(a).Has(Flag::IsIt));
    trucks[b].position = {9, 0, 0};
    Play(2.4);
    EXPECT_TRUE(At(a).Has(Flag::IsIt));
    Play(0.2);
    EXPECT_TRUE(At(b).Has(Flag::IsIt));
    trucks[b].position = {0, 0, 81};
    Step();
    EXPECT_EQ(At(b).score, 1);
    EXPECT_FALSE(At(b).Has(Flag::IsIt));
    EXPECT_GT(At(b).standing, At(a).standing);
    At(b).score = 5;
    EXPECT_TRUE(mode->IsComplete(*this));
}

TEST_F(RoamContactTest, LettersScoreAreStolenByRammingAndAllThreeWin) {
    const int a = Join({0, 0, 0}), b = Join({60, 0, 0});
    Begin(FreeroamEventType::CollectKRB);
    for (int letter = 0; letter < 3; letter++) SetModePoint(letter, {0, 0, letter * 20.f});
    Step();
    EXPECT_EQ(At(a).letterMask, 1);
    Play(4);
    EXPECT_NEAR(At(a).score, 4, 1);
    trucks[b].position = {5, 0, 0}, trucks[b].velocity = {-3.9f, 0, 0};  // too slow to count
    Step();
    EXPECT_EQ(At(a).letterMask, 1);
    trucks[b].velocity.x = -4.1f;
    Step();
    EXPECT_EQ(At(a).letterMask, 0);
    EXPECT_EQ(At(b).letterMask, 1);
    trucks[a].velocity = {9, 0, 0}, trucks[b].velocity = {};  // not straight into the other truck
    Play(2.8);
    EXPECT_EQ(At(b).letterMask, 1);
    trucks[a].position = {0, 0, 200}, trucks[a].velocity = {};
    for (const float letter : {20.f, 40.f}) trucks[b].position = {0, 0, letter}, Step();
    EXPECT_EQ(At(b).letterMask, 7);
    Play(9.8);
    EXPECT_FALSE(mode->IsComplete(*this));
    Play(0.4);
    EXPECT_TRUE(mode->IsComplete(*this));
    EXPECT_GT(At(b).standing, 1 << 28);
}

TEST_F(RoamContactTest, ALostFlagReturnsHome) {
    const int a = Join({0, 0, 0});
    Join({100, 0, 0});
    Begin(FreeroamEventType::CaptureTheFlag);
    SetModePoint(1, {0, 0, 90});
    Step();
    At(a).SetFlag(Flag::Away);
    Play(7.9);
    EXPECT_EQ(effects.back().code, 5);
    Play(0.3);
    EXPECT_EQ(effects.back().code, 4);
}

}  // namespace
}  // namespace game
