#include "engine/assets/assets.h"
#include "engine/render/light.h"
#include "engine/render/particles.h"
#include "engine/scene/scene_object.h"
#include "game/levels/objects/lights/light_show_rig.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class LightShowTest : public EngineTest {
protected:
    LightShowTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    static std::vector<Vec3> Places(const LightShowRig& rig) {
        std::vector<Vec3> places;
        for (const ParticleSystem* system : rig.root->GetAll<ParticleSystem>(Where::Below))
            for (const Particle& particle : system->Particles()) places.push_back(particle.place);
        return places;
    }
};

TEST_F(LightShowTest, AColourChoosesTheNearestFireworks) {
    const std::pair<Colour, const char*> cases[] = {{Colour::White(), "rainbow"}, {Colour::Black(), "rainbow"},
                                                    {{1, 0, 0}, "red pion"},      {{1, 0.5f, 0.3f}, "scarlet"},
                                                    {{1, 1, 0}, "gold"},          {{0, 0, 1}, "violet"}};
    for (const auto& [colour, name] : cases) {
        EXPECT_EQ(LightShowRig::FireworksKey(colour), std::string("Effects/WinnerFireworks/Fireworks ") + name);
        EXPECT_TRUE(Assets::Load<SceneObject>(LightShowRig::FireworksKey(colour))) << name;
    }
}

TEST_F(LightShowTest, ShowsTheSameWheneverItIsSentToATime) {
    LightShowRig rig(nullptr, LightShowKind::Fireworks, Colour::White(), 3, 7);
    rig.AddEffect(Assets::Load<SceneObject>(LightShowRig::FireworksKey(Colour::White())), {}, 7, false);
    rig.AddEffect(nullptr, {}, 7, false);
    rig.AddConfetti({}, 7);
    rig.root->SetActive(true);

    rig.Drive(2, nullptr);
    const std::vector<Vec3> first = Places(rig);
    EXPECT_GT(first.size(), 240u + 100);  // confetti and stars
    Run(0.5);
    EXPECT_EQ(Places(rig), first);  // further frames don't move the things
    rig.Drive(5, nullptr);
    rig.Drive(2, nullptr);
    EXPECT_EQ(Places(rig), first);
}

TEST_F(LightShowTest, AfterItsEndNothingIsBornAndTheGlowDies) {
    LightShowRig rig(nullptr, LightShowKind::Pyro, Colour::White(), 1, 1);
    rig.AddEffect(Assets::Load<SceneObject>("Effects/Show/Pyro"), {}, 1, true);
    rig.AddGlow({});
    rig.root->SetActive(true);
    const Light& glow = *rig.root->Get<Light>(Where::Below);

    rig.Drive(1.2f, nullptr);
    EXPECT_FALSE(Places(rig).empty());
    EXPECT_NEAR(glow.intensity, 3 * std::exp(-0.6f), 0.01f);
    rig.Drive(3, nullptr);
    EXPECT_TRUE(Places(rig).empty());
    EXPECT_FALSE(glow.Enabled());
}

}  // namespace game
