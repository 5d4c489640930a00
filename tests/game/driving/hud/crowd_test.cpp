#include "game/driving/hud/crowd.h"

#include "engine/audio/source.h"
#include "engine/scene/scene_object.h"
#include "game/shell/pause_menu.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

using enum Crowd::CrowdExcitement;

class CrowdTest : public EngineTest {
protected:
    CrowdTest() : EngineTest({.pictures = false, .firstScene = false}) {
        crowd.crowd = {&source};
        crowd.high = {&AudioClip::Create("high", 8 * 8000, 1, 8000)};
    }

    Crowd& crowd = SceneObject::Create("Crowd").Add<Crowd>();
    AudioSource& source = crowd.GetObject().Add<AudioSource>();
};

TEST_F(CrowdTest, CheersOnceInTwentySeconds) {
    Crowd::Applause(High, 6);
    EXPECT_TRUE(source.IsPlaying());
    Run(9);
    EXPECT_FALSE(crowd.Applauding());
    Crowd::Applause(High, 6);
    EXPECT_FALSE(source.IsPlaying());
    Run(12);
    Crowd::Applause(Low, 6);  // has no clips: seen, not heard
    EXPECT_TRUE(crowd.Applauding());
    EXPECT_FALSE(source.IsPlaying());
}

TEST_F(CrowdTest, HoldsItsBreathInThePauseAndFadesOut) {
    Crowd::Applause(High, 6);
    Run(1);
    UIPause::PauseWithoutMenu();
    Frame();
    const float at = source.Time();
    Run(1);
    UIPause::SetPaused(false);
    Frame();
    EXPECT_TRUE(source.IsPlaying());
    EXPECT_NEAR(source.Time(), at, 0.05);
    Crowd::Stop();
    Run(0.5);
    EXPECT_EQ(source.volume, 0);
}

}  // namespace game
