#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drag/staging_lights.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class DragDisplayTest : public EngineTest {
protected:
    using Lights = UILights::Lights;

    DragDisplayTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) { hud_.Reset(); }

    template <class T> static T& Create(const char* name) {
        return *Generator::UI::CreateImmediate(name, "Test", name).Get<T>();
    }
    void Race(double seconds) {
        for (int frame = 0; frame < seconds * 60; frame++) Frame(), clock_.ManualFixedUpdate();
    }
    float Shown() const { return std::stof(hud_.split->Text()); }

    UIDrag& hud_ = Create<UIDrag>("ui_drag");
    UILights& lights_ = *hud_.dragLights;
    UIDragSplits& clock_ = *hud_.dragSplits;
};

TEST_F(DragDisplayTest, TheTreeRunsToGreenInSixTenthsEachTime) {
    std::vector<std::pair<Lights, double>> right;
    int told = 0;
    lights_.AddLightChangedDelegate([&](UILights::Side side, Lights step) {
        told++;
        if (side == UILights::Side::Right) right.emplace_back(step, Time::Now());
    });
    for (int race = 0; race < 2; race++) {
        const double armed = Time::Now() + 0.5;
        lights_.Show(0);
        lights_.Drag(0.5f);
        Run(2);
        ASSERT_EQ(told, 10);
        constexpr double kAfter[] = {0, 0.3, 0.4, 0.5, 0.6};
        for (std::size_t step = 0; step < 5; step++) {
            EXPECT_EQ(right[step].first, Lights(step));
            EXPECT_NEAR(right[step].second - armed, kAfter[step], 0.08);
            EXPECT_EQ(lights_.leftLights[step]->Hidden(), Lights(step) != Lights::Go);
        }
        hud_.Reset();
        EXPECT_EQ(std::exchange(told, 0), 10);
        right.clear();
    }
}

TEST_F(DragDisplayTest, AFalseStartHoldsTheTree) {
    lights_.Drag(0);
    Run(0.2);
    lights_.Stage(UILights::Side::Left, Lights::Disqualified);
    Run(2);
    EXPECT_TRUE(lights_.rightLights[std::size_t(Lights::Go)]->Hidden());
}

TEST_F(DragDisplayTest, ASplitStandsAWhileAndTheFinishStays) {
    clock_.Begin(Time::Now());
    Race(3);
    clock_.CheckpointReached({.isSplit = true});
    clock_.timePenalty = 1;
    Race(1.4);
    EXPECT_NEAR(Shown(), 3, 0.02);
    EXPECT_EQ(hud_.splitName->Text(), "SPLIT 1") << "or the clock seems to have stopped";
    Race(0.6);
    EXPECT_NEAR(Shown(), 6, 0.06);
    EXPECT_EQ(hud_.splitName->Text(), "");
    clock_.CheckpointReached({.isFinishLine = true});
    Race(3);
    EXPECT_NEAR(Shown(), 6, 0.02);
    EXPECT_EQ(clock_.totalTime->Text(), hud_.split->Text());
}

TEST_F(DragDisplayTest, TheNextRaceBeginsWithoutPenaltyOrPosition) {
    for (int race = 0; race < 2; race++) {
        clock_.Begin(Time::Now());
        Race(1);
        EXPECT_NEAR(clock_.RaceTime(), 1, 0.02);
        clock_.Positions(0.5f, 0.5f, 100);
        EXPECT_EQ(clock_.position->Text(), "");
        clock_.Positions(0.4f, 0.5f, 100);
        clock_.UpdateLead();
        EXPECT_EQ(clock_.position->Text(), "2nd");
        EXPECT_EQ(clock_.lead->Text(), "33");
        clock_.timePenalty = 2;
        hud_.Reset();
    }
}

TEST_F(DragDisplayTest, TheComputersTimeHoldsAtSplitsAndAtItsFinish) {
    UIDragSplitsAI& lane = *hud_.dragAISplits[0];
    hud_.dragAi->SetActive(true);
    clock_.Begin(Time::Now());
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
        hud_.DisplayPenalty("HIT! +1 SECOND");
        Run(1.5);
        EXPECT_FALSE(hud_.timePenalty->Hidden());
    }
    Run(0.6);
    EXPECT_TRUE(hud_.timePenalty->Hidden());
}

TEST_F(DragDisplayTest, AfterALostRaceOneTriesAgainOrGoesOn) {
    for (const bool again : {true, false}) {
        auto& screen = Create<UIEndDragRace>("ui_end_drag_race");
        int retries = 0;
        screen.retryStage = [&] { retries++; };
        screen.OfferRetry(true);
        EXPECT_FALSE(screen.screenButton->works);
        (again ? screen.accept : screen.decline)->input({ui::sprite::Gesture::Tap, {}});
        if (!again) {
            EXPECT_FALSE(screen.screenButton->works) << "the player is asked first";
            Run(0.5);
            PopupDialog* const question = Find::First<PopupDialog>();
            ASSERT_TRUE(question);
            question->Press("confirm");
            Run(0.5);
        }
        EXPECT_EQ(retries, again);
        EXPECT_EQ(screen.GetObject().ActiveSelf(), !again);
        EXPECT_EQ(screen.screenButton->works, !again);
    }
}

}  // namespace game
