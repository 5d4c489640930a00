#include "game/shell/timers.h"

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/label.h"
#include "game/driving/hud/countdown.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/trick_display.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class HudTimerTest : public EngineTest {
protected:
    HudTimerTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    std::string Shown() const { return timer_.TimerText()->Text(); }

    UITimerCountDown& timer_ = *Assets::Instantiate<UITrick>("UI/ui_trick").timer;
};

TEST_F(HudTimerTest, ARunEndsASecondAfterItShowsZero) {
    std::vector<UITimerEventEnum> events;
    const Subscription watch = timer_.timerEvent.Add([&](UITimerEventEnum event) { events.push_back(event); });
    EXPECT_EQ(Shown(), "ROAMING...");
    timer_.StartTimer(65, false);
    Frame();
    EXPECT_EQ(Shown(), "01:05");
    Run(65.5);
    EXPECT_EQ(Shown(), "00:00");
    EXPECT_FALSE(timer_.Stopped());
    Run(0.7);
    EXPECT_TRUE(timer_.Stopped());
    EXPECT_EQ(events, (std::vector{UITimerEventEnum::Started, UITimerEventEnum::Stopped}));
}

TEST_F(HudTimerTest, APauseCostsNothing) {
    timer_.PauseTimer();
    EXPECT_FALSE(timer_.Paused()) << "it does not run";
    timer_.StartTimer(20, false);
    Run(5);
    timer_.PauseTimer();
    Run(10);
    timer_.ResumeTimer();
    Run(0.5);
    EXPECT_EQ(timer_.CurrentTime(), 15);
}

TEST_F(HudTimerTest, ACountdownCallsBackOnce) {
    int calls = 0;
    UICountDown::Create(3, UICountDown::Across::Centre, [&] { calls++; });
    Run(2.9);
    EXPECT_EQ(calls, 0);
    Run(1);
    EXPECT_EQ(calls, 1);
    UICountDown::CancelTimer();  // harmless without a timer
}

TEST_F(HudTimerTest, DigitsChangeOnlyWhatTheyMust) {
    SceneObject& object = SceneObject::Create("Time");
    object.Add<MeshFilter>();
    auto& time = object.Add<UVTimerText>();
    time.SetText("12:34.5");
    const Mesh& mesh = *object.Get<MeshFilter>()->SharedMesh();
    EXPECT_EQ(mesh.Data().points.size(), 28u);
    const auto points = mesh.Version(Channels::Points), uv = mesh.Version(Channels::Uv);
    time.SetText("12:35.0");
    EXPECT_EQ(mesh.Version(Channels::Points), points);
    EXPECT_NE(mesh.Version(Channels::Uv), uv);
    time.SetText("100");
    EXPECT_EQ(mesh.Data().indices.size(), 18u);
}

}  // namespace game
