#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drag/staging_lights.h"
#include "game/shell/generator.h"
#include "game/shell/services/reward_ads.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class DragDisplayTest : public EngineTest {
protected:
    using Lights = UILights::Lights;

    DragDisplayTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) { hud.Reset(); }

    template <class T> static T& Create(const char* name) {
        return *Generator::UI::CreateImmediate(name, "Test", name).Get<T>();
    }
    void Race(double seconds) {
        for (int frame = 0; frame < seconds * 60; frame++) Frame(), clock.ManualFixedUpdate();
    }
    float Shown() const { return std::stof(hud.split->Text()); }

    UIDrag& hud = Create<UIDrag>("ui_drag");
    UILights& lights = *hud.dragLights;
    UIDragSplits& clock = *hud.dragSplits;
};

TEST_F(DragDisplayTest, TheTreeRunsToGreenInSixTenthsEachTime) {
    std::vector<std::pair<Lights, double>> right;
    int told = 0;
    lights.AddLightChangedDelegate([&](UILights::Side side, Lights step) {
        told++;
        if (side == UILights::Side::Right) right.emplace_back(step, Time::Now());
    });
    for (int race = 0; race < 2; race++) {
        const double armed = Time::Now() + 0.5;
        lights.Show(0);
        lights.Drag(0.5f);
        Run(2);
        ASSERT_EQ(told, 10);
        constexpr double kAfter[] = {0, 0.3, 0.4, 0.5, 0.6};
        for (std::size_t step = 0; step < 5; step++) {
            EXPECT_EQ(right[step].first, Lights(step));
            EXPECT_NEAR(right[step].second - armed, kAfter[step], 0.08);
            EXPECT_EQ(lights.leftLights[step]->Hidden(), Lights(step) != Lights::Go);
        }
        hud.Reset();
        EXPECT_EQ(std::exchange(told, 0), 10);
        right.clear();
    }
}

TEST_F(DragDisplayTest, AFalseStartHoldsTheTree) {
    lights.Drag(0);
    Run(0.2);
    lights.Stage(UILights::Side::Left, Lights::Disqualified);
    Run(2);
    EXPECT_TRUE(lights.rightLights[std::size_t(Lights::Go)]->Hidden());
}

TEST_F(DragDisplayTest, ASplitStandsAWhileAndTheFinishStays) {
    clock.Begin(Time::Now());
    Race(3);
    clock.CheckpointReached({.isSplit = true});
    clock.timePenalty = 1;
    Race(1.4);
    EXPECT_NEAR(Shown(), 3, 0.02);
    Race(0.6);
    EXPECT_NEAR(Shown(), 6, 0.06);
    clock.CheckpointReached({.isFinishLine = true});
    Race(3);
    EXPECT_NEAR(Shown(), 6, 0.02);
    EXPECT_EQ(clock.totalTime->Text(), hud.split->Text());
}

TEST_F(DragDisplayTest, TheNextRaceBeginsWithoutPenaltyOrPosition) {
    for (int race = 0; race < 2; race++) {
        clock.Begin(Time::Now());
        Race(1);
        EXPECT_NEAR(clock.RaceTime(), 1, 0.02);
        clock.Positions(0.5f, 0.5f, 100);
        EXPECT_EQ(clock.position->Text(), "");
        clock.Positions(0.4f, 0.5f, 100);
        clock.UpdateLead();
        EXPECT_EQ(clock.position->Text(), "2nd");
        EXPECT_EQ(clock.lead->Text(), "33");
        clock.timePenalty = 2;
        hud.Reset();
    }
}

TEST_F(DragDisplayTest, TheComputersTimeHoldsAtSplitsAndAtItsFinish) {
    UIDragSplitsAI& lane = *hud.dragAISplits[0];
    hud.DragAi->SetActive(true);
    clock.Begin(Time::Now());
    lane.CheckpointReached({.isSplit = true}, 7.25f);
    Race(1);
    EXPECT_EQ(lane.splitAI->Text(), "07.250");
    Race(1);
    EXPECT_NEAR(std::stof(lane.splitAI->Text()), 2, 0.06);
    lane.CheckpointReached({.isSplit = true}, 7.25f);
    lane.CheckpointReached({.isFinishLine = true}, 61.25f);
    Race(3);
    EXPECT_EQ(lane.splitAI->Text(), "01.250");
}

TEST_F(DragDisplayTest, APenaltyStaysTwoSecondsAfterTheLastOne) {
    for (int hit = 0; hit < 2; hit++) {
        hud.DisplayPenalty("HIT! +1 SECOND");
        Run(1.5);
        EXPECT_FALSE(hud.timePenalty->Hidden());
    }
    Run(0.6);
    EXPECT_TRUE(hud.timePenalty->Hidden());
}

TEST_F(DragDisplayTest, AfterALostRaceOneTriesAgainOrGoesOn) {
    for (const bool again : {true, false}) {
        auto& screen = Create<UIEndDragRace>("ui_end_drag_race");
        int retries = 0;
        screen.retryStage = [&] { retries++; };
        UIRewardAds& offer = *screen.advertButton;
        offer.SetUp(true, true, screen.RewardAction(), screen.CancelAction(), true);
        EXPECT_FALSE(screen.screenButton->works);
        (again ? offer.adFreeButton : offer.adCancelButton)->input({ui::sprite::Gesture::Tap, {}});
        EXPECT_EQ(retries, again);
        EXPECT_EQ(screen.GetObject().ActiveSelf(), !again);
        EXPECT_EQ(screen.screenButton->works, !again);
    }
}

}  // namespace game
