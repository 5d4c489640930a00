#include "game/modes/roam/events/firework_weapons.h"
#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

class RoamLootTest : public CatalogEventTable {
protected:
    void Fire(int slot) { mode->OnParticipantAction(*this, slot, 1, 0); }
};

TEST(FireworkWeaponsTest, ReachWhatTheyAimAt) {
    const auto ahead = [](float degrees, float distance) {
        return Quat::AngleAxis(degrees, Vec3::Up()) * Vec3::Forward() * distance;
    };
    const struct {
        FireworkWeapon weapon;
        Vec3 target;
        bool hits;
    } cases[] = {
        {FireworkWeapon::Rocket, ahead(9, 50), true},
        {FireworkWeapon::Rocket, ahead(11, 50), false},
        {FireworkWeapon::Rocket, ahead(0, 0.5f), false},
        {FireworkWeapon::Rocket, ahead(0, 71), false},
        {FireworkWeapon::Rocket, {0, 9, 20}, false},
        {FireworkWeapon::Mortar, {0, 0, 38}, true},
        {FireworkWeapon::Mortar, {0, 0, 40}, false},
        {FireworkWeapon::Mortar, {0, 0, 10}, false},
        {FireworkWeapon::RomanCandle, ahead(-23, 44), true},
        {FireworkWeapon::Spread, ahead(44, 19), true},
        {FireworkWeapon::None, {0, 0, 5}, false},
        {FireworkWeapon(200), {0, 0, 5}, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(FireworkWeapons::Hits(c.weapon, {}, {0, 0.5f, 1}, c.target) >= 0, c.hits)
            << int(c.weapon) << " at " << c.target.x << " " << c.target.y << " " << c.target.z;
}

TEST_F(RoamLootTest, ARocketHitsTheNearestAndALeaderIsWorthTwo) {
    const int a = Join({0, 0, -30}), b = Join({0, 0, -10}), c = Join({0, 0, 0});
    anchor = {300, 0, 0};  // where the crates appear
    Begin(FreeroamEventType::FireworkShootout);
    Play(0.1);
    Fire(a);
    EXPECT_EQ(At(a).score, 1);
    EXPECT_EQ(effects.back().b, 1 << b);
    Fire(a);  // has no effect, since the player had only one
    EXPECT_EQ(effects.size(), 1u);
    const auto load = [&](int slot) { At(slot).role = uint8_t(FireworkWeapon::Rocket), At(slot).aux = 3; };
    load(a);
    Play(0.8);
    Fire(a);  // has no effect, since the first player is still protected
    EXPECT_EQ(effects.back().b, 1 << c);
    EXPECT_EQ(At(a).score, 2);
    Play(2.1);
    trucks[b].rotation = Quat::Look({0, 0, -1});
    load(b);
    Fire(b);
    EXPECT_EQ(At(b).score, 2);
    trucks[c].position = anchor;
    At(c).aux = 0;
    Play(0.1);
    EXPECT_GE(At(c).aux, 2);
}

TEST_F(RoamLootTest, CashCountsInTheVaultAndMoreForWhoIsBehind) {
    const int a = Join({0, 0, 30}), b = Join({30, 0, 0});
    Begin(FreeroamEventType::MoneyDropFrenzy);
    At(a).aux = 300, At(b).aux = 101;
    Play(0.1);
    EXPECT_EQ(At(a).score, 0);
    trucks[a].position = {0, 0, 8};
    Play(0.1);
    EXPECT_EQ(At(a).score, 300);
    trucks[b].position = {8, 0, 0};
    Play(0.1);
    EXPECT_EQ(At(b).score, 151);
    EXPECT_EQ(At(b).aux, 0);

    trucks[a].position = {12, 0, 0};
    trucks[b].position = {-12, 0, 0};
    Play(4);  // the first crates land around the vault
    EXPECT_EQ(GetModeData(2), 1);
    int lying = 0;
    for (int i = 1; i < ObjectiveCount(); i++) lying += !EventModeBase::Objective<NetworkEventProp>(*this, i)->hidden;
    EXPECT_EQ(lying * 100 + At(a).aux + At(b).aux, 800);
}

TEST_F(RoamLootTest, RammingSpillsHalfOfWhatIsCarried) {
    const std::pair<int, int> cases[] = {{80, 80}, {150, 100}, {250, 125}, {1000, 500}};
    const int a = Join({100, 0, 0}), b = Join({104, 0, 0});
    Begin(FreeroamEventType::MoneyDropFrenzy);
    for (const auto& [carried, spilled] : cases) {
        At(a).aux = carried, At(a).aux2 = 0;
        effects.clear();
        trucks[b].velocity = {-6.9f, 0, 0};  // too slow
        Play(0.05);
        EXPECT_EQ(At(a).aux, carried);
        trucks[b].velocity = {-8, 0, 0};
        Play(0.05);
        trucks[b].velocity = {};
        ASSERT_EQ(effects.size(), 1u) << carried;
        EXPECT_EQ(effects[0].a, spilled);
        EXPECT_EQ(At(a).aux, carried - spilled);
    }
}

}  // namespace
}  // namespace game
