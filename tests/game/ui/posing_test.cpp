#include "engine/input/device.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/render/render_texture.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/screens/garage/garage_view.h"
#include "game/screens/posing/truck_live_preview_renderer.h"
#include "game/screens/posing/truck_pose_preview.h"
#include "tests/game/levels/career_fixture.h"

using namespace engine;

namespace game {

class PosingTest : public CareerModeTest {};

TEST_F(PosingTest, APosedTruckFloatsInThePictureAndComesBackAsItWas) {
    Enter<GameModeGarage>();
    Run(1);
    Transform& truck = Truck().GetTransform();
    const Vec3 place = truck.Position(), ahead = truck.Forward();
    const int layer = Truck().front->GetObject().Layer();
    const auto solid = [] { return std::ranges::count_if(Find::All<Collider>(), &Collider::Enabled); };
    const auto solidBefore = solid();

    TruckPosePreview& preview = TruckPosePreview::Begin(truck);
    TruckLivePreviewRenderer& view = TruckLivePreviewRenderer::Begin(truck, 300, 600);
    const Camera& camera = *view.Get<Camera>();
    Run(0.1);
    const Vec3 side = camera.GetTransform().Forward();
    view.AdjustOrbit(60, 0);
    Run(0.1);
    EXPECT_LT(Dot(camera.GetTransform().Forward(), side), 0.75f);
    view.ResetOrbit();
    Run(2);
    EXPECT_GT(Dot(camera.GetTransform().Forward(), side), 0.999f);
    preview.gestureInputEnabled = true;
    const auto mouse = Mouse::Add("Test");
    for (const float x : {300.f, 300.f, 340.f}) mouse->Queue({.position = {x, 300}, .buttons = {Key::MouseLeft}}), Frame();
    mouse->Queue({.position = {340, 300}});
    Frame();
    EXPECT_GT(preview.Current().euler.y, 5);
    preview.SetDistanceMul(2), preview.SetFov(1);
    EXPECT_TRUE(preview.Current().distanceMul == 1.4f && preview.Current().fov == 5);
    preview.SetPose({-45, 0, 0}, 0);
    Run(0.25);
    EXPECT_NEAR(preview.Current().euler.x, -22.5f, 2);
    Run(2);
    EXPECT_NEAR(truck.Forward().y, std::sqrt(0.5f), 0.1f);
    EXPECT_LT(Distance(truck.Position(), place), 0.2f);
    const Bounds box = *SolidBounds(truck.GetObject());
    for (const Vec3 corner : {box.Min(), box.Max()}) EXPECT_NEAR(camera.ToView(corner).x, 0.5f, 0.5f);

    Destroy(&preview.GetObject());  // as when its scene is closed
    Run(2);
    EXPECT_FALSE(TruckPosePreview::Instance() || Truck().hold->PosePreviewPhysicsActive());
    EXPECT_EQ(Truck().front->GetObject().Layer(), layer);
    EXPECT_EQ(solid(), solidBefore);
    EXPECT_LT(Distance(truck.Position(), place), 0.06f);
    EXPECT_GT(Dot(truck.Forward(), ahead), 0.999f);
}

}  // namespace game
