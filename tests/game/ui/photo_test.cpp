#include "engine/render/camera.h"
#include "engine/ui/doc/controls.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/game_mode_machine.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;
using game::Generator::Cameras;

namespace game {

using PhotoTest = TruckTest;

// Runs end late in a frame, when the cameras have moved already.
TEST_F(PhotoTest, ThePhotoShowsTheTruckFromItsFirstFrameOn) {
    TruckRoot& truck = NewTruck({60, 0, 40});
    SettingsGame::CreateCameras(truck, std::span<const Vec3>(), true);
    truck.cameras->ChangeCamera(0, false);
    Frame();
    OpenPhotoScreen({}, {});
    const Vec3 view = Cameras::CurrentRenderCamera()->ToView(truck.GetTransform().Position());
    EXPECT_TRUE(view.z > 0 && std::abs(view.x - 0.5f) < 0.2f && std::abs(view.y - 0.5f) < 0.3f) << view.x << ' ' << view.y;
    PostRunScreen::Dismiss();
    GameModeMachine::Pause(false);
}

TEST_F(PhotoTest, AfterThePhotoThePlayerSeesWhatTheySawBefore) {
    TruckRoot& truck = NewTruck({60, 0, 40});
    SettingsGame::CreateCameras(truck, std::span<const Vec3>(), true);
    truck.cameras->ChangeCamera(0, false);
    Frame();
    const CameraBase* const before = Cameras::CurrentCamera();
    bool done = false;
    OpenPhotoScreen([&] { done = true; }, {});
    Run(0.2);
    EXPECT_NE(Cameras::CurrentCamera(), before);
    UXMLDialog::TopModal()->Root()->Find<doc::Button>("done-btn")->clicked.Raise();
    EXPECT_TRUE(done);
    EXPECT_EQ(Cameras::CurrentCamera(), before);
}

}  // namespace game
