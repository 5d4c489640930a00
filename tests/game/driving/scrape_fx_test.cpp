#include "game/driving/surfaces/scrape_fx.h"

#include <algorithm>

#include "engine/audio/source.h"
#include "engine/render/particles.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class ScrapeFXTest : public EngineTest {
protected:
    ScrapeFXTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    // Counts the particles of an effect. Unused ones lie far below the ground.
    static int Count(const std::string& system) {
        const auto particles = Find::ByName("/ScrapeFX/" + system)->Get<ParticleSystem>()->Particles();
        return int(std::ranges::count_if(particles, [](const Particle& p) { return p.place.y > -100; }));
    }
    static constexpr Colour kNoPaint{}, kPaint{1, 0, 0};
};

TEST_F(ScrapeFXTest, FasterScrapesThrowMore) {
    ScrapeFX::Emit({}, Vec3::Forward(), 2, kNoPaint);
    EXPECT_EQ(Count("dust"), 1);
    EXPECT_EQ(Count("flecks") + Count("sparks"), 0);

    ScrapeFX::Emit({}, Vec3::Forward(), 10, kPaint);
    EXPECT_NEAR(Count("dust"), 3.5f, 0.5f);
    EXPECT_EQ(Count("flecks"), 6 + 13);
    EXPECT_EQ(Count("sparks"), 40);

    ScrapeFX::Sparks({}, Vec3::Up(), 10);
    EXPECT_EQ(Count("sparks"), 120);
    ScrapeFX::Blowout({}, 0.8f);
    EXPECT_EQ(Count("blowout"), 14);
    EXPECT_EQ(Find::All<ScrapeFX>().size(), 1u);
}

TEST_F(ScrapeFXTest, IsHeardAsLongAsItScrapes) {
    for (int i = 0; i < 30; i++) {
        ScrapeFX::Emit({}, Vec3::Forward(), 12, kNoPaint);
        Frame();
    }
    const auto* sound = Find::ByName("/ScrapeFX/scrapeAudio")->Get<AudioSource>();
    EXPECT_TRUE(sound->IsPlaying());
    EXPECT_NEAR(sound->volume, 0.5f, 0.001f);
    Run(0.5);
    EXPECT_FALSE(sound->IsPlaying());
}

}  // namespace game
