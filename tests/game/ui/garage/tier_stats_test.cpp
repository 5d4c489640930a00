#include "game/screens/garage/tier_stats.h"

#include <fmt/format.h>

#include "game/data/store/upgrades.h"
#include "tests/engine_test.h"

namespace game {

using enum UpgradeType;

class TierStatsTest : public engine::EngineTest {
protected:
    TierStatsTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
};

TEST_F(TierStatsTest, TiersAreComparedWithTheFittedOne) {
    const struct {
        UpgradeType type;
        int tier, fitted;
        const char* says;
    } cases[] = {
        {Engine, 1, 0, "+51 HP better"},
        {Engine, 0, 1, "-51 HP worse"},
        {Axle, 4, 0, "-18% WT better"},
        {Axle, 0, 1, "+4% WT worse"},
        {Brakes, 4, 0, "+50% BRK better"},
        {Transmission, 1, 2, "-7% SPD worse"},
        {Exhaust, 3, 0, ""},
        {Suspension, 2, 0, ""},
        {Engine, 2, 2, ""},
    };
    for (const auto& [type, tier, fitted, says] : cases) {
        const auto delta = DeltaText(*Database::Upgrade(int(type), tier), Database::Upgrade(int(type), fitted));
        EXPECT_EQ(delta ? delta->text + (delta->better ? " better" : " worse") : "", says);
    }
}

TEST_F(TierStatsTest, EachKindShowsWhatItChanges) {
    const struct {
        UpgradeType type;
        int tier;
        const char* rows;
    } cases[] = {
        {Engine, 2, "POWER +329 HP 0.53; "},
        {Tyres, 1, "POWER NONE 0.00; "},
        {Transmission, 0, "TOP SPEED STOCK 0.00; "},
        {Axle, 4, "WEIGHT -18% 1.00; TOP SPEED +10% 1.00; GEARING 4.10:1 1.00; "},
        {Suspension, 0, "STIFFNESS STOCK 0.00; DAMPING STOCK 0.00; "},
        {Suspension, 3, "STIFFNESS -15% 1.00; DAMPING 75% 0.75; "},
    };
    for (const auto& [type, tier, rows] : cases) {
        std::string shown;
        for (const StatRow& row : BuildStats(*Database::Upgrade(int(type), tier), Database::Upgrades(int(type))))
            shown += fmt::format("{} {} {:.2f}; ", row.label, row.value, *row.bar);
        EXPECT_EQ(shown, rows);
    }
}

}  // namespace game
