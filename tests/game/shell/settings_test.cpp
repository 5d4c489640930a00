// Tests the player's settings for picture and sound.
#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/audio/audio.h"
#include "engine/audio/source.h"
#include "engine/core/random.h"
#include "engine/input/screen.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/graphics.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/shell/dynamic_resolution.h"
#include "game/shell/quality.h"
#include "game/shell/sound_manager.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class QualityTest : public EngineTest {
protected:
    QualityTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false, .size = {1920, 1080}}) {}
};

TEST_F(QualityTest, TheSliderSetsThePicturesSizeAndFindsItsWayBack) {
    for (const auto& [value, size] : {std::pair{0.f, Size{480, 270}},
                                      {-1.f, {480, 270}},
                                      {0.5f, {1440, 810}},
                                      {0.8f, {1920, 1080}},
                                      {1.f, {1920, 1080}}}) {
        Quality::SetResolutionValue(value);
        Quality::Apply();
        Frame();
        EXPECT_EQ((Size{Screen::Width(), Screen::Height()}), size) << value;
    }
}

TEST_F(QualityTest, ChoicesReachTheRendererAndShadowsThatExist) {
    const auto& shadow = ProjectedShadow::Create(&SceneObject::Create("Truck").GetTransform(), nullptr, {}, false);
    Preferences::Set("QUALITY_SHADOW_v2", 9);
    Quality::SetDetail(DetailQuality::Best);
    Quality::SetTexture(TextureQuality::Quarter);
    Quality::Apply();
    EXPECT_EQ(shadow.settings.resolution, 4096);
    EXPECT_EQ(Graphics::Settings().samples, 2);
    EXPECT_EQ(Graphics::Settings().droppedMips, 2);
}

TEST_F(QualityTest, SceneryIsSortedByItsSize) {
    const struct {
        float half;
        const char *from, *to;
    } cases[] = {
        {19.9f, "Default", "Default"}, {20, "Default", "SceneryMedium"}, {50, "Default", "Scenery"}, {50, "Wall", "Wall"}};
    for (const auto& [half, from, to] : cases) {
        SceneObject& object = SceneObject::Create("Thing");
        object.SetLayer(Layers::Index(from));
        object.GetTransform().SetLocalScale({2, 1, 1});
        object.Add<MeshRenderer>().SetLocalBounds({{}, {half / 2, 0, 0}});
        Quality::AssignSceneryLayers();
        EXPECT_EQ(Layers::Name(object.Layer()), to) << half;
    }
}

// In this test, a frame may take 25 ms.
TEST_F(QualityTest, TheSizeFollowsTheCard) {
    const struct {
        double frameTime;
        int frames;
        float size;
        const char* why;
    } steps[] = {
        {20, 400, 1, "there is nothing to gain"},
        {30, 1, 0.90625f, "a fifth too slow: four fifths of the way, and a whole sixteenth of it"},
        {30, 9, 0.5f, "never below half the size"},
        {10, 350, 0.5f, "it waits for six calm seconds"},
        {10, 20, 0.53125f, "then it dares a little more"},
    };
    for (const auto& [frameTime, frames, size, why] : steps) {
        for (int i = 0; i < frames; i++) DynamicResolution::Follow(frameTime);
        EXPECT_FLOAT_EQ(Graphics::InUse().worldSize, size) << why;
    }
    const Graphics::SteadySize tour;
    EXPECT_FLOAT_EQ(Graphics::InUse().worldSize, 1);
}

class SoundManagerTest : public EngineTest {
protected:
    SoundManagerTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        SoundManager::Prewarm();
    }
    ~SoundManagerTest() override { SoundManager::SetSoundVolume(1); }

    static std::vector<AudioSource*> Heard() {
        std::vector<AudioSource*> playing;
        for (AudioSource* source : Find::All<AudioSource>())
            if (source->IsPlaying()) playing.push_back(source);
        return playing;
    }
};

TEST_F(SoundManagerTest, EachSoundOfTheMenusIsThereAndFollowsTheVolume) {
    SoundManager::SetSoundVolume(0.5f);
    EXPECT_EQ(Audio::Volume(), 0.5f);
    for (const char* name : {"TAP", "UPGRADE", "coins", "slide"}) {
        SoundManager::Play(name);
        ASSERT_EQ(Heard().size(), 1u) << name;
        EXPECT_GE(Heard()[0]->volume, 0.5f);  // the volume is applied once, by the listener
        Run(1.2);
    }
    SoundManager::StartCashTick();
    Run(1);
    EXPECT_EQ(Heard().size(), 1u);
    SoundManager::StopCashTick();
    EXPECT_TRUE(Heard().empty());
}

TEST_F(SoundManagerTest, AParkedCarRingsWhenSomethingHitsIt) {
    auto& car = Assets::Instantiate<Transform>("Assets/Scenes/Levels/Props/car_sedan");
    SceneObject& ball = SceneObject::Create("Ball");
    ball.GetTransform().SetPosition(car.Position() + Vec3{4, 0.8f, 0});
    ball.Add<SphereCollider>();
    ball.Add<Body>().AddForce({-15, 0, 0}, Push::Velocity);
    for (int i = 0; i < 50 && Heard().empty(); i++) Run(0.02);
    ASSERT_FALSE(Heard().empty());
    EXPECT_LT(Distance(Heard()[0]->GetTransform().Position(), car.Position()), 3);
}

TEST_F(SoundManagerTest, LargeHitsKeepTheirDistanceNeverRepeatAndLeaveChanceAlone) {
    Random untouched = Random::Shared();
    const AudioSource* last = nullptr;
    for (int hit = 0; hit < 20; hit++) {
        SoundManager::PlayRandomMetalHitLarge({});
        Run(0.3);
        SoundManager::PlayRandomMetalHitLarge({});
        ASSERT_EQ(Heard().size(), 1u);
        EXPECT_NE(std::exchange(last, Heard()[0]), Heard()[0]);
        Heard()[0]->Stop();
        Run(0.5);
    }
    SoundManager::PlayRandomWoodHit({});
    EXPECT_EQ(Random::Shared().Share(), untouched.Share());
}

}  // namespace game
