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
        crowd_.crowd = {&source_};
        crowd_.high = {&AudioClip::Create("high", 8 * 8000, 1, 8000)};
    }

    Crowd& crowd_ = SceneObject::Create("Crowd").Add<Crowd>();
    AudioSource& source_ = crowd_.GetObject().Add<AudioSource>();
};

TEST_F(CrowdTest, CheersOnceInTwentySeconds) {
    Crowd::Applause(High, 6);
    EXPECT_TRUE(source_.IsPlaying());
    Run(9);
    EXPECT_FALSE(crowd_.Applauding());
    Crowd::Applause(High, 6);
    EXPECT_FALSE(source_.IsPlaying());
    Run(12);
    Crowd::Applause(Low, 6);  // the test has no sound files, so this only shows the applause
    EXPECT_TRUE(crowd_.Applauding());
    EXPECT_FALSE(source_.IsPlaying());
}

TEST_F(CrowdTest, HoldsItsBreathInThePauseAndFadesOut) {
    Crowd::Applause(High, 6);
    Run(1);
    UIPause::PauseWithoutMenu();
    Frame();
    const float at = source_.Time();
    Run(1);
    UIPause::SetPaused(false);
    Frame();
    EXPECT_TRUE(source_.IsPlaying());
    EXPECT_NEAR(source_.Time(), at, 0.05);
    Crowd::Stop();
    Run(0.5);
    EXPECT_EQ(source_.volume, 0);
}

}  // namespace game
