#include "game/driving/hud/trick_display.h"

#include "engine/ui/sprite/label.h"
#include "game/data/records/level_asset.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/shell/generator.h"
#include "game/shell/timers.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {

class TrickDisplayTest : public TruckTest {
protected:
    // What the machine does when a combo is banked.
    void Bank(int times, int score) {
        machine.Total += times * score;
        machine.BestComboScore = std::max(machine.BestComboScore, times * score);
        machine.OnStuck.Raise(times, score);
    }
    std::string Total() const { return display.scoreTotal->Text(); }

    CarController& truck = NewTruck();
    TrickMachine& machine = *truck.trickController;
    UITrick& display = *Generator::UI::CreateImmediate("ui_trick", "Test", "ui_trick").Get<UITrick>();
};

TEST_F(TrickDisplayTest, BankedCombosFlyIntoTheTotal) {
    display.Initialise(truck);
    Bank(3, 1500);
    Run(1.4);
    EXPECT_EQ(display.scoreCurrentAnimated->Text(), "4,500");
    EXPECT_FALSE(display.scoreCurrentAnimated->Hidden());
    EXPECT_EQ(Total(), "0");
    Run(0.3);
    EXPECT_TRUE(display.scoreCurrentAnimated->Hidden());
    EXPECT_EQ(Total(), "4,500");
    EXPECT_FALSE(display.scoreCurrent->Hidden());

    Bank(1, 3000);  // not better than the best: it counts at once
    Run(0.1);
    EXPECT_EQ(Total(), "7,500");
}

TEST_F(TrickDisplayTest, ALostComboShakesAndIsGone) {
    display.Initialise(truck);
    machine.Score = 800;
    machine.Multiplier = 2;
    machine.OnChangedPhase.Raise(truck, *machine.Tricks[0], TrickPhase::None, TrickPhase::Activated, true);
    Frame();
    EXPECT_EQ(display.scoreCurrent->Text(), "800");
    EXPECT_EQ(display.trick->Text(), "[#FED64C]" + machine.Tricks[0]->Name);
    machine.Score = machine.Multiplier = 0;
    machine.OnCancel.Raise();
    Run(0.6);
    EXPECT_EQ(display.scoreCurrent->Text(), "0");
    EXPECT_TRUE(display.trick->Hidden());
    EXPECT_FALSE(display.scoreCurrent->Hidden());
}

TEST_F(TrickDisplayTest, OvertimeLendsSecondsToTheClock) {
    LevelAsset level;
    level.overtime = 20;
    LevelAsset::Current = &level;
    display.Initialise(truck);
    display.timer->StartTimer(60, false);
    machine.Overtime.Raise();
    EXPECT_EQ(display.timer->TargetTime(), 80);
    Run(50);
    machine.EndOvertime.Raise();
    EXPECT_EQ(display.timer->TargetTime(), 60);
    machine.Overtime.Raise();
    Run(20);
    machine.EndOvertime.Raise();
    EXPECT_EQ(display.timer->TargetTime(), 75) << "five seconds are always left";
    LevelAsset::Current = nullptr;
}

TEST_F(TrickDisplayTest, ItFollowsOneTruckAndOutlivesIt) {
    display.Initialise(truck);
    CarController& other = NewTruck({20, 0, 0});
    display.Initialise(other);
    Bank(1, 900);
    EXPECT_TRUE(display.scoreCurrentAnimated->Hidden());
    DestroyNow(&other.GetObject());
    Run(0.1);
    EXPECT_EQ(display.bestComboScore(), 0);
}

}  // namespace game
