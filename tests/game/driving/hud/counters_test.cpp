#include "game/driving/hud/counters.h"

#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/database.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class CounterTest : public EngineTest {
protected:
    CounterTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        Database::profile.emplace();
    }
    ~CounterTest() override { Database::profile.reset(); }

    SceneObject& object_ = SceneObject::Create("Counter");
    ui::sprite::Label& label_ = object_.Add<ui::sprite::Label>();
};

TEST_F(CounterTest, CashRollsUpAndFallsAtOnce) {
    Database::profile->AddCash(1000);
    object_.Add<UICash>();
    EXPECT_EQ(label_.Text(), "$1,000");
    Database::profile->AddCash(1000);
    Run(1);
    const int half = std::stoi(label_.Text().substr(1, 1) + label_.Text().substr(3));
    EXPECT_NEAR(half, 1500, 30);
    Run(1.1);
    EXPECT_EQ(label_.Text(), "$2,000");
    Database::profile->AddCash(-2500);
    Run(0.05);
    EXPECT_EQ(label_.Text(), "($500)");
}

TEST_F(CounterTest, WinningsFinishOnce) {
    auto& cash = object_.Add<UICashCustom>();
    int finished = 0;
    cash.cashFinished = [&] { finished++; };
    cash.SetCash(1500, 6);
    Run(0.5);
    EXPECT_EQ(finished, 0);
    Run(0.6);
    EXPECT_EQ(label_.Text(), "6x $1,500");
    cash.Finish();
    Run(0.1);
    EXPECT_EQ(finished, 1);
}

}  // namespace game
