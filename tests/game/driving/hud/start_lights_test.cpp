#include "game/driving/hud/start_lights.h"

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/part.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class StartLightsTest : public EngineTest {
protected:
    using Lights = UILightSimple::Lights;

    StartLightsTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        lights_.AddLightChangedDelegate([this](Lights now) { changes_.emplace_back(now, Time::Now() - shown_); });
    }
    void Show() {
        changes_.clear();
        shown_ = Time::Now();
        lights_.Show(0.5f, 1);
    }
    int Lit() const {
        int lit = 0;
        for (const auto* lamps : {&lights_.leftLights, &lights_.rightLights})
            for (const auto& lamp : *lamps) lit += !lamp->Hidden();
        return lit;
    }

    UILightSimple& lights_ = *Generator::UI::CreateImmediate("ui_lights", "Test", "ui_lights").Get<UILightSimple>();
    std::vector<std::pair<Lights, double>> changes_;  // seconds after Show
    double shown_ = 0;
};

TEST_F(StartLightsTest, GreenComesFourSecondsAfterTheyAreShownEachTime) {
    for (int run = 0; run < 2; run++) {
        Show();
        EXPECT_EQ(Lit(), 0);
        Run(5);
        ASSERT_EQ(changes_.size(), 4u);
        constexpr std::pair<Lights, double> kExpected[] = {
            {Lights::None, 1.5}, {Lights::Ready, 3}, {Lights::Set, 3.5}, {Lights::Go, 4}};
        for (int i = 0; i < 4; i++) {
            EXPECT_EQ(changes_[i].first, kExpected[i].first);
            EXPECT_NEAR(changes_[i].second, kExpected[i].second, 0.1);
        }
        EXPECT_EQ(Lit(), 6);
        lights_.Hide(0.5f, 1.5f);
        Run(0.6);
        EXPECT_FALSE(lights_.Visibility());
    }
}

TEST_F(StartLightsTest, StoppedLightsStartNothing) {
    for (const double when : {1.0, 3.2}) {
        Show();
        Run(when);
        lights_.Stop();
        const std::size_t before = changes_.size();
        Run(5);
        EXPECT_EQ(changes_.size(), before);
    }
}

}  // namespace game
