#include "game/driving/audio/wheel_audio.h"

#include "engine/audio/source.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/driving/surfaces/surface.h"
#include "tests/engine_test.h"

using namespace engine;
using game::SurfaceType;

namespace game {

class WheelAudioTest : public EngineTest {
protected:
    WheelAudioTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    // Returns the loudness of the rolling and the sliding sound.
    std::pair<float, float> Hear(const Skidmarks::WheelContact& contact, float speed) {
        for (int i = 0; i < 20; i++) {
            audio_.Contact(0, contact, speed);
            Frame();
            audio_.Update();
        }
        const auto sources = Find::ByName("/WheelAudio/Wheel0")->GetAll<AudioSource>();
        return {sources[0]->IsPlaying() ? sources[0]->volume : 0, sources[1]->IsPlaying() ? sources[1]->volume : 0};
    }

    WheelAudio audio_{4, nullptr};
};

TEST_F(WheelAudioTest, SoundsAsTheGroundDoes) {
    const struct {
        SurfaceType surface;
        float speed, slide, slip;
        float rolling, skidding;
    } cases[] = {
        {SurfaceType::Dirt, 0.6f, 0, 0, 0, 0},
        {SurfaceType::Dirt, 14, 0, 0, 0.16f * 0.96f, 0},
        {SurfaceType::Dirt, 0, 8, 0, 0.16f * 0.9f * 0.96f, 0},
        {SurfaceType::Asphalt, 14, 0, 0, 0, 0},
        {SurfaceType::Asphalt, 14, 0, 7.5f, 0, 0.17f},
        {SurfaceType::Metal, 14, 6.5f, 0, 0.16f * 0.78f, 0.17f * 0.95f},
    };
    for (const auto& c : cases) {
        const bool hard = SurfaceLibrary::Get(c.surface).IsHard();
        const auto [rolling, skidding] =
            Hear({.lateralSlide = c.slide, .slip = c.slip, .surface = c.surface, .hardGround = hard}, c.speed);
        EXPECT_NEAR(rolling, c.rolling, 0.001f) << c.speed;
        EXPECT_NEAR(skidding, c.skidding, 0.001f) << c.slip;
    }
}

}  // namespace game
