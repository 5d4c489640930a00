#include "engine/render/renderer.h"
#include "game/data/records/database_assets.h"
#include "game/levels/objects/breaking/glass.h"
#include "game/levels/objects/moving/flipper.h"
#include "game/levels/objects/moving/rotate_object.h"
#include "game/replay/playback/replay_player.h"
#include "game/replay/recorder/replay_recorder.h"
#include "game/screens/collection/stand/truck_display_data.h"
#include "tests/game/levels/objects/props_fixture.h"

using namespace engine;

namespace game {
namespace {

class ReplayPropsTest : public PropsTest {};

TEST_F(ReplayPropsTest, PanesBreakFlippersSwingAndLampsTurnWhenTheyDid) {
    auto& glass = Put<GlassFractureOnCollision>("Crushables/glass_pane", {0, 0, 20});
    auto& flipper = SceneObject::Create("Flipper").Add<ObstacleFlipperController>();
    flipper.flipperObject = &flipper.GetTransform();
    auto& lamp = SceneObject::Create("Lamp").Add<RotateObject>();
    lamp.direction = {0, 40, 0}, lamp.speed = 1;
    Run(0.7);
    const float clockAtStart = flipper.Clock();
    const Quat lampAtStart = lamp.GetTransform().Rotation();
    ReplayRecorder recorder({}, nullptr, {}, false);
    for (int frame = 0; frame < 120; frame++) {
        if (frame == 60) glass.Shatter({0, 1, 20});
        Frame(), recorder.Sample();
    }
    const auto recording = recorder.Finish();
    EXPECT_EQ(std::ranges::count(recording->events, ReplayEventType::PropClock, &ReplayEvent::type), 1);

    ReplayPlayer& player = ReplayPlayer::Begin(recording, recorder.rootsAtStart);
    player.playing = false;
    for (float time : {0.5f, 1.5f, 1.2f, 0.2f, 1.9f, 0.f}) {
        player.SetTime(time);
        Frame();
        EXPECT_EQ(glass.Get<Renderer>()->Enabled(), time < 1) << time;
        EXPECT_NEAR(flipper.Clock(), clockAtStart + time, 0.05f);
        EXPECT_LT(Angle(lamp.GetTransform().Rotation(), lampAtStart * Quat::Euler({0, 40 * time, 0})), 2);
    }
    player.End();
    EXPECT_FALSE(glass.Get<Renderer>()->Enabled());
    EXPECT_TRUE(flipper.Enabled() && lamp.Enabled());
}

TEST_F(ReplayPropsTest, ATruckThatWasPushedOffItsStandIsOnItAgain) {
    DatabaseAssets::Apply();
    auto& stand = Put<TruckDisplayData>("Buildings/truck_stand");
    stand.physicsEnabled = true;
    stand.Apply(BaseInspectableData::ApplyChangeReason::Inspector);
    Run(2);
    const Transform& truck = stand.SpawnedTruck()->GetTransform();
    const Vec3 start = truck.Position();
    ReplayRecorder recorder({}, nullptr, {}, false);
    for (Body* body : truck.GetAll<Body>(Where::Below)) body->SetVelocity({0, 0, 9});
    for (int frame = 0; frame < 120; frame++) Frame(), recorder.Sample();
    const Vec3 end = truck.Position();
    EXPECT_GT(Distance(start, end), 5);

    const auto recording = recorder.Finish();
    ReplayPlayer& player = ReplayPlayer::Begin(recording, recorder.rootsAtStart);
    player.playing = false;
    player.SetTime(0);
    Frame();
    EXPECT_LT(Distance(truck.Position(), start), 0.5f);
    player.End();
    EXPECT_LT(Distance(truck.Position(), end), 0.5f);
}

}  // namespace
}  // namespace game
