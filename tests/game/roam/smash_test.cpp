#include "engine/physics/body.h"
#include "engine/scene/scenes.h"
#include "game/modes/roam/event_visuals.h"
#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

using Flag = FreeroamParticipantFlags;

class RoamSmashTest : public CatalogEventTable {
protected:
    void Act(int slot, uint8_t action) { mode->OnParticipantAction(*this, slot, action, 0); }
    void Hand(int to) {  // gives a player the mark of IT
        for (EventParticipant& one : participants) one.SetFlag(Flag::IsIt, false);
        At(to).SetFlag(Flag::IsIt);
    }
};

TEST_F(RoamSmashTest, GhoulsInfectUntilNobodyIsLeft) {
    const int ghoul = Join({0, 0, 0}), a = Join({20, 0, 0}), b = Join({-20, 0, 0});
    Begin(FreeroamEventType::GhoulTag);
    Hand(ghoul);
    for (int slot : {ghoul, a, b}) At(slot).aux3 = 0;
    Play(4.05);
    EXPECT_EQ(At(a).score, 4);
    EXPECT_EQ(At(ghoul).score, 0);

    trucks[a].position = {5.4f, 3.6f, 0};  // too high to be touched
    Play(0.1);
    EXPECT_FALSE(At(a).Has(Flag::IsIt));
    trucks[a].position = {5.4f, 0, 0};
    Play(0.1);
    EXPECT_TRUE(At(a).Has(Flag::IsIt));
    EXPECT_EQ(At(ghoul).score, 15);
    EXPECT_FALSE(mode->IsComplete(*this));

    const int before = At(b).score;
    Play(2);  // the last one earns double
    EXPECT_EQ(At(b).score, before + 4);
    Act(b, 2);  // a flare, for which both are too far away
    trucks[b].position = {5, 0, 2};
    Play(0.1);
    EXPECT_TRUE(At(b).Has(Flag::IsIt));
    EXPECT_TRUE(mode->IsComplete(*this));
}

TEST_F(RoamSmashTest, AFlareStopsGhoulsOnceAndACureBringsItBack) {
    const int a = Join({0, 0, 0}), b = Join({12, 0, 0}), c = Join({-300, 0, 0});
    anchor = {0, 0, 40};  // where cures appear
    Begin(FreeroamEventType::GhoulTag);
    Hand(a);
    At(b).SetFlag(Flag::IsIt);
    Play(4);
    trucks[c].position = {0, 0, 6};
    Act(c, 2);
    trucks[c].position = {0, 0, 2};
    Play(2.3);
    EXPECT_FALSE(At(c).Has(Flag::IsIt));
    Act(c, 2);
    EXPECT_EQ(effects.size(), 1u);
    trucks[c].position = {-300, 0, 0};
    Play(19);
    trucks[a].position = anchor;
    Play(0.1);
    EXPECT_FALSE(At(a).Has(Flag::IsIt));
    trucks[b].position = anchor;  // a player who was cured can't be infected for a while
    Play(3);
    EXPECT_FALSE(At(a).Has(Flag::IsIt));
    Play(1.5);
    EXPECT_TRUE(At(a).Has(Flag::IsIt));
}

TEST_F(RoamSmashTest, AmongManyGhoulsABotHuntsSeldom) {
    const int bot = Join({0, 0, 0}, true), prey = Join({30, 0, 0}), others[] = {Join({0, 0, 99}), Join({0, 0, -99})};
    Begin(FreeroamEventType::GhoulTag);
    Hand(bot);
    At(bot).markTick = tick;
    const auto hunts = [&] { return mode->GetBotTarget(*this, At(bot)).point == trucks[prey].position; };
    tick = In(9);
    EXPECT_TRUE(hunts());
    for (const int slot : others) At(slot).SetFlag(Flag::IsIt);
    EXPECT_FALSE(hunts());
    tick = In(12);
    EXPECT_TRUE(hunts());
}

TEST_F(RoamSmashTest, TheBombPaysAllWhoAreClearOfIt) {
    const int a = Join({0, 0, 0}), b = Join({9, 0, 0}), c = Join({9.1f, 0, 0}), d = Join({30, 0, 0});
    Begin(FreeroamEventType::BombHotPotato);
    Play(1.6);
    ASSERT_EQ(effects.size(), 1u);
    Hand(a);
    for (int slot : {b, c, d}) trucks[slot].position.x += 60;
    Play(13.8);
    for (int slot : {b, c, d}) trucks[slot].position.x -= 60;
    Play(0.3);
    EXPECT_EQ(At(a).aux, 1);
    EXPECT_EQ(At(a).score, 0);
    EXPECT_EQ(At(b).score, 0);
    EXPECT_EQ(At(c).score, 1);
    EXPECT_EQ(At(d).score, 1);
    EXPECT_FALSE(At(a).Has(Flag::IsIt));
    Play(2.4);  // the next one appears near a leader
    EXPECT_TRUE(At(c).Has(Flag::IsIt) || At(d).Has(Flag::IsIt));
}

TEST_F(RoamSmashTest, TheBombIsPassedByRammingAndThrownOnceAndNotStraightBack) {
    const int a = Join({0, 0, 0}), b = Join({100, 0, 0}), c = Join({0, 0, 15});
    Begin(FreeroamEventType::BombHotPotato);
    Play(1.6);
    Hand(a);
    Play(0.8);
    trucks[c].position = {0, 0, -15};
    Act(a, 1);  // has no effect, since nobody is ahead
    EXPECT_TRUE(At(a).Has(Flag::IsIt));
    trucks[c].position = {0, 0, 15};
    Act(a, 1);
    EXPECT_TRUE(At(c).Has(Flag::IsIt));
    trucks[a].position = {0, 0, 12};
    Play(2.8);
    EXPECT_TRUE(At(c).Has(Flag::IsIt));  // a player who was just tagged can't tag back yet
    trucks[b].position = {0, 0, 19};
    Play(0.1);
    EXPECT_TRUE(At(b).Has(Flag::IsIt));
    At(b).SetFlag(Flag::Away);
    Play(0.1);
    EXPECT_FALSE(At(b).Has(Flag::IsIt));
    EXPECT_TRUE(At(a).Has(Flag::IsIt) || At(c).Has(Flag::IsIt));
}

constexpr int kCandy = 7;  // the first of the 14 sweets

TEST_F(RoamSmashTest, FasterHitsHurtThePinataMoreAndTheLastOneBurstsIt) {
    const int a = Join({0, 0, 200}), b = Join({0, 0, 200});
    Begin(FreeroamEventType::PinataSmash);  // 22 health
    const auto hit = [&](int slot, float speed) {
        effects.clear();
        trucks[slot].position = {0, 0, 200};
        Play(0.7);
        trucks[slot].position = {0, 0, 6};
        trucks[slot].velocity = {0, 0, -speed};
        Play(0.1);
        const int damage = effects.empty() ? 0 : effects[0].b;
        SetModePoint(0, {});  // puts the piñata back in its place
        for (int candy = kCandy; candy < kCandy + 14; candy++) SetModeData(candy, 0);
        return damage;
    };
    const std::pair<float, int> cases[] = {{6.9f, 0}, {7, 1}, {12.9f, 1}, {13, 2}, {19, 3}};
    for (const auto& [speed, damage] : cases) EXPECT_EQ(hit(a, speed), damage) << speed;
    Play(2);  // has no effect, since the player hasn't left that place
    EXPECT_EQ(At(a).aux, 7);
    trucks[a].position = {0, 0, 200};
    for (int i = 0; i < 5; i++) hit(b, 25);
    EXPECT_EQ(At(b).score, 3);
    EXPECT_EQ(At(b).aux, 15);
    EXPECT_EQ(GetModeData(0), 0);
    anchor = {40, 0, 0};
    Play(4.1);
    EXPECT_EQ(GetModeData(0), 22);  // the next piñata has its full health
    EXPECT_EQ(GetModeData(2), 2);
}

TEST_F(RoamSmashTest, TheLeaderLosesCandyToWhoRamsHimFast) {
    const int a = Join({100, 0, 0}), b = Join({105, 0, 0});
    Begin(FreeroamEventType::PinataSmash);
    At(a).score = 3;
    trucks[b].velocity = {-8, 0, 0};
    Play(0.1);
    EXPECT_EQ(At(a).score, 3);
    trucks[b].velocity = {9, 0, 0};  // drives away from the leader
    Play(0.1);
    EXPECT_EQ(At(a).score, 3);
    trucks[b].velocity = {-9, 0, 0};
    Play(0.1);
    EXPECT_EQ(At(a).score, 1);
    EXPECT_EQ(At(b).score, 0);
    int loose = 0;
    for (int candy = 0; candy < 14; candy++)
        if (GetModeData(kCandy + candy)) loose++, trucks[b].position = GetModePoint(2 + candy);
    EXPECT_EQ(loose, 2);
    Play(0.4);
    EXPECT_EQ(At(b).score, 0);  // the sweets have only just been thrown out
    Play(0.4);
    EXPECT_GE(At(b).score, 1);
}

// The host may be a stranger who sends invalid effects.
TEST_F(RoamSmashTest, EffectsMayNameAnybodyAndComeWithoutEnd) {
    Join({0, 0, 0}), Join({10, 0, 0});
    Begin(FreeroamEventType::PinataSmash);
    const auto visuals = mode->MakeVisuals();
    visuals->Begin(*this, "x"), visuals->Frame(0.02f);
    for (int code = 0; code < 8; code++)
        for (int who : {0, -1, kParticipants, 1 << 30}) visuals->OnModeFx(uint8_t(code), {}, who, 1);

    const auto pieces = [] {
        std::size_t count = 0;
        for (const Scene& scene : Scenes::All())
            for (const SceneObject* root : scene.Roots()) count += root->GetAll<Body>(Where::Below).size();
        return count;
    };
    const std::size_t before = pieces();
    EXPECT_GT(before, 0u);
    for (int i = 0; i < 10; i++) visuals->OnModeFx(2, {}, 0, 1);  // the piñata bursts
    EXPECT_EQ(pieces(), before);
}

}  // namespace
}  // namespace game
