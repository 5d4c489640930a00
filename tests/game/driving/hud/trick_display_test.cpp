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
    // Simulates what the trick machine does when a combo is counted.
    void Bank(int times, int score) {
        machine_.total += times * score;
        machine_.bestComboScore = std::max(machine_.bestComboScore, times * score);
        machine_.onStuck.Raise(times, score);
    }
    std::string Total() const { return display_.scoreTotal->Text(); }

    TruckRoot& truck_ = NewTruck();
    TrickMachine& machine_ = *truck_.trickController;
    UITrick& display_ = *Generator::UI::CreateImmediate("ui_trick", "Test", "ui_trick").Get<UITrick>();
};

TEST_F(TrickDisplayTest, BankedCombosFlyIntoTheTotal) {
    display_.Initialise(truck_);
    machine_.onChangedPhase.Raise(truck_, *machine_.tricks[0], TrickPhase::None, TrickPhase::Activated, true);
    EXPECT_FALSE(display_.multiplier->Hidden());
    Bank(3, 1500);
    EXPECT_TRUE(display_.multiplier->Hidden());
    Run(1.4);
    EXPECT_EQ(display_.scoreCurrentAnimated->Text(), "4,500");
    EXPECT_FALSE(display_.scoreCurrentAnimated->Hidden());
    EXPECT_EQ(Total(), "0");
    Run(0.3);
    EXPECT_TRUE(display_.scoreCurrentAnimated->Hidden());
    EXPECT_EQ(Total(), "4,500");
    EXPECT_FALSE(display_.scoreCurrent->Hidden());

    Bank(1, 3000);  // counts at once, since it isn't better than the best combo
    Run(0.1);
    EXPECT_EQ(Total(), "7,500");
    machine_.AddPoints(500);
    Run(0.1);
    EXPECT_EQ(Total(), "8,000");
}

TEST_F(TrickDisplayTest, ALostComboShakesAndIsGone) {
    display_.Initialise(truck_);
    machine_.score = 800;
    machine_.multiplier = 2;
    machine_.onChangedPhase.Raise(truck_, *machine_.tricks[0], TrickPhase::None, TrickPhase::Activated, true);
    Frame();
    EXPECT_EQ(display_.scoreCurrent->Text(), "800");
    EXPECT_EQ(display_.trick->Text(), "<color=#FED64C>" + machine_.tricks[0]->name);
    machine_.score = machine_.multiplier = 0;
    machine_.onCancel.Raise();
    Run(0.2);
    EXPECT_EQ(display_.scoreCurrent->Text() + " x" + display_.multiplier->Text(), "800 x2");
    machine_.onChangedPhase.Raise(truck_, *machine_.tricks[2], TrickPhase::None, TrickPhase::Activated, true);
    machine_.score = 50;  // the next combo waits until the player could read the last one
    Run(0.4);
    EXPECT_EQ(display_.scoreCurrent->Text(), "0");
    EXPECT_FALSE(display_.scoreCurrent->Hidden());
    EXPECT_EQ(display_.trick->Text(), "<color=#FF5040>COMBO LOST!");
    Run(2.1);
    EXPECT_TRUE(display_.trick->Hidden());

    machine_.onTricking.Raise(truck_, *machine_.tricks[1], 50);  // the tricks continue, and start the next combo
    EXPECT_EQ(display_.trick->Text(), "<color=#FED64C>" + machine_.tricks[1]->name);
    EXPECT_FALSE(display_.trick->Hidden() || display_.multiplier->Hidden());
}

TEST_F(TrickDisplayTest, AFigureBelongsToTheNameAboveItAndHasOneUnit) {
    display_.Initialise(truck_);
    Trick &air = *machine_.tricks[1], &walk = *machine_.tricks[24];
    const auto read = [this] { return display_.stat->Text() + " " + display_.statType->Text(); };
    const auto activate = [this](Trick& trick) {
        machine_.onChangedPhase.Raise(truck_, trick, TrickPhase::None, TrickPhase::Activated, true);
    };
    activate(air);
    EXPECT_EQ(read(), " ") << "nothing is measured yet";
    air.stat = "12", air.statType = "FT";
    machine_.onTricking.Raise(truck_, air, 10);
    walk.stat = "3x";
    machine_.onTricking.Raise(truck_, walk, 10);
    EXPECT_EQ(read(), "12 FT");
    activate(walk);
    EXPECT_EQ(read(), "3x ");
}

TEST_F(TrickDisplayTest, OvertimeLendsSecondsToTheClock) {
    LevelAsset level;
    level.overtime = 20;
    LevelAsset::current = &level;
    display_.Initialise(truck_);
    display_.timer->StartTimer(60, false);
    machine_.overtime.Raise();
    EXPECT_EQ(display_.timer->TargetTime(), 80);
    Run(50);
    machine_.endOvertime.Raise();
    EXPECT_EQ(display_.timer->TargetTime(), 60);
    EXPECT_EQ(display_.trick->Text(), "<color=#FF5040>OVERTIME OVER! -20 SECONDS");
    machine_.overtime.Raise();
    Run(20);
    machine_.endOvertime.Raise();
    EXPECT_EQ(display_.timer->TargetTime(), 75) << "five seconds are always left";

    machine_.score = 800;
    Run(2);
    machine_.overtime.Raise();
    Run(0.4);
    machine_.score = 0;
    machine_.onCancel.Raise();
    machine_.endOvertime.Raise();
    Run(0.6);
    EXPECT_EQ(display_.trick->Text(), "<color=#FF5040>COMBO LOST! -18 SECONDS") << "all but five";
    Run(1.5);
    EXPECT_FALSE(display_.trick->Hidden()) << "it went with the word that overtime had begun";
    LevelAsset::current = nullptr;
}

TEST_F(TrickDisplayTest, ThereIsNoEmptyGauge) {
    EXPECT_FALSE(display_.gauge->ActiveSelf()) << "before the start";
    display_.Initialise(truck_);
    for (const float fuel : {0.f, 0.4f, 0.f}) {
        machine_.overtimeFuel = fuel;
        Run(1);
        EXPECT_EQ(display_.gauge->ActiveSelf(), fuel > 0);
    }
}

TEST_F(TrickDisplayTest, ItFollowsOneTruckAndOutlivesIt) {
    display_.Initialise(truck_);
    TruckRoot& other = NewTruck({20, 0, 0});
    display_.Initialise(other);
    Bank(1, 900);
    EXPECT_TRUE(display_.scoreCurrentAnimated->Hidden());
    DestroyNow(&other.GetObject());
    Run(0.1);
    EXPECT_EQ(display_.bestComboScore(), 0);
}

}  // namespace game
