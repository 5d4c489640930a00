#include "game/framework/rendering/bump_and_scrape.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class BumpAndScrapeTest : public EngineTest {
protected:
    BumpAndScrapeTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        SceneObject& ground = SceneObject::Create("Ground");
        ground.GetTransform().SetPosition({0, -1, 0});
        ground.Add<BoxCollider>().SetSize({200, 2, 200});
    }

    template <class T> T& NewBall(float height, Vec3 velocity) {
        SceneObject& ball = SceneObject::Create("Ball");
        ball.GetTransform().SetPosition({0, height + 0.5f, 0});
        ball.Add<SphereCollider>();
        Body& body = ball.Add<Body>();
        body.SetMass(2);
        body.AddForce(velocity, Push::Velocity);
        return ball.Add<T>();
    }

    const Ref<AudioClip> clip_ = Assets::Load<AudioClip>("Sounds/Hits/rubber_3");
};

TEST_F(BumpAndScrapeTest, AHarderImpactIsLouder) {
    for (const auto& [speed, volume] : {std::pair{1.f, 0.f}, {6.f, 0.6f}, {14.f, 1.f}}) {
        auto& sound = NewBall<BumpSound>(0.05f, {0, -speed, 0});
        sound.clip = clip_;
        sound.bumpMinSize = 2, sound.bumpMaxSize = 10, sound.bumpMinVolume = 0.2f;
        Run(0.1);
        const auto* source = sound.Get<AudioSource>();
        EXPECT_NEAR(source ? source->volume : 0, volume, 0.06f) << speed << " gave " << sound.lastBumpSize;
        Destroy(&sound.GetObject());
        Frame();
    }
}

TEST_F(BumpAndScrapeTest, SoundsOnlyOnItsKindOfMaterial) {
    auto& master = SceneObject::Create("Master").Add<SoundMaster>();
    auto& soft = NewBall<BumpSound>(0.05f, {0, -5, 0});
    soft.clip = clip_;
    soft.materialType = BSMaterialType::Soft;
    auto& other = NewBall<BumpSound>(0.05f, {0, -5, 0});
    other.clip = clip_;
    other.materialType = BSMaterialType::Other;
    other.GetTransform().SetPosition({5, 0.55f, 0});
    Run(0.1);
    EXPECT_EQ(soft.Get<AudioSource>(), nullptr);
    EXPECT_NE(other.Get<AudioSource>(), nullptr);
    EXPECT_EQ(soft.master.Get(), &master);
}

TEST_F(BumpAndScrapeTest, ABallIsDraggedAndThenRolls) {
    auto& sound = NewBall<ScrapeOrRollSound>(0, {8, 0, 0});
    sound.scrapeClip = sound.rollClip = clip_;
    Run(0.05);
    EXPECT_TRUE(sound.isScraping);
    sound.Get<Body>()->SetSpin({0, 0, -sound.Get<Body>()->Velocity().x / 0.5f});
    Run(0.05);
    EXPECT_TRUE(sound.isRolling);
    EXPECT_FALSE(sound.isScraping);
}

TEST_F(BumpAndScrapeTest, TyresThatAreShovedAsideAreHeardUntilTheyLieStill) {
    auto& tyres = Assets::Instantiate<Body>("Assets/Scenes/Levels/Props/tyres");
    tyres.AddForce({4, 0, 0}, Push::Velocity);
    const auto slides = [&] {
        return std::ranges::any_of(tyres.GetAll<AudioSource>(), [](auto* each) { return each->loop && each->IsPlaying(); });
    };
    for (int i = 0; i < 25 && !slides(); i++) Run(0.02);
    EXPECT_TRUE(slides());
    Run(6);
    EXPECT_FALSE(slides());
}

}  // namespace game
