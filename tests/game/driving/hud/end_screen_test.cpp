#include "game/driving/hud/end_screen.h"

#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/database.h"
#include "game/driving/hud/counters.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class EndScreenTest : public EngineTest {
protected:
    EndScreenTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        Database::profile.emplace();
    }
    ~EndScreenTest() override { Database::profile.reset(); }

    static UIEndScreen& Show(int money, int sponsor, float damage) {
        auto& screen = *Generator::UI::CreateImmediate("ui_end_screen", "Test", "ui_end_screen").Get<UIEndScreen>();
        screen.SetVisibility(false);
        Run(0.1);
        screen.Expect({{money, 12}, {sponsor, 6}});
        Database::profile->AddCash(screen.WinningsMoney() + screen.SponsorMoney());
        Run(0.1);
        screen.SetVisibility(true);
        screen.ShowWinnings(damage);
        screen.OnCheckRacePosition(2);
        return screen;
    }
    static int Cash() { return Database::profile->cash(); }
};

TEST_F(EndScreenTest, MoneyCountsUpThenFliesToTheCash) {
    UIEndScreen& screen = Show(2000, 1500, 0.375f);
    EXPECT_EQ(Cash(), 33'000);
    EXPECT_EQ(screen.repairs->Text(), "38%");
    EXPECT_TRUE(screen.screenButton->works);
    Run(0.8);
    EXPECT_EQ(screen.cash->Text(), "$0");
    Run(0.5);
    EXPECT_EQ(screen.winningsAnimated->Text(), "$24,000");
    EXPECT_EQ(screen.sponsorAnimated->Text(), "$9,000");
    Run(2);
    EXPECT_EQ(screen.cash->Text(), "$33,000");
    EXPECT_TRUE(screen.winningsAnimated->Hidden());
    Generator::UI::ClearAllFromType("Test");
    EXPECT_EQ(Cash(), 33'000);
}

TEST_F(EndScreenTest, WhoeverLeavesEarlyHasAllOfIt) {
    for (const double when : {0.0, 0.5, 1.3}) {
        const int before = Cash();
        UIEndScreen& screen = Show(2000, 0, 0);
        Run(when);
        screen.Finish();
        Generator::UI::ClearAllFromType("Test");
        Run(2);
        EXPECT_EQ(Cash() - before, 24'000) << "after " << when << " seconds";
    }
}

}  // namespace game
