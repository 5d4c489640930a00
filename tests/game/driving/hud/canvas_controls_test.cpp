#include "game/driving/hud/canvas_controls.h"

#include "engine/input/device.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/rect_transform.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class CanvasControlsTest : public EngineTest {
protected:
    CanvasControlsTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
};

TEST_F(CanvasControlsTest, EachFingerLeansItsOwnJoystick) {
    SceneObject& eye = SceneObject::Create("Camera");
    eye.SetTag("MainCamera");
    eye.GetTransform().SetPosition({0, 0, -10});
    auto& camera = eye.Add<Camera>();
    camera.SetHalfHeight(1);

    SceneObject& root = SceneObject::Create("Controls");
    auto& sheet = root.Add<canvas::Canvas>();
    sheet.mode = decltype(sheet.mode)::World;
    sheet.camera = &camera;
    auto& controls = root.Add<VehicleInputUI>();
    const auto joystick = [&](StickModel& model, float x) {
        model.stick = &SceneObject::Create("Area", &root.GetTransform());
        auto& area = model.stick->Add<canvas::RectTransform>();
        area.SetSizeDelta({0.8f, 0.8f});
        area.GetTransform().SetPosition({x, 0, 0});
        model.stick = &SceneObject::Create("Stick");
        return &area;
    };
    controls.joystickLeftArea = joystick(controls.leftJoystick, -1);
    controls.joystickRightArea = joystick(controls.rightJoystick, 1);

    const auto screen = Touchscreen::Add("Test");
    const auto touch = [&](int id, Vec3 at, TouchPhase phase) {
        screen->Queue({.id = id, .position = {camera.ToScreen(at).x, camera.ToScreen(at).y}, .phase = phase});
    };
    touch(1, {-0.95f, 0, 0}, TouchPhase::Began);
    touch(2, {1, -0.3f, 0}, TouchPhase::Began);
    Run(0.1);
    EXPECT_NEAR(controls.leftJoystick.axes.x, 0.5f, 0.02f);
    EXPECT_EQ(controls.rightJoystick.axes.y, -1);
    touch(1, {-0.95f, 0, 0}, TouchPhase::Ended);
    Run(0.1);
    EXPECT_EQ(controls.leftJoystick.axes.x, 0);
    EXPECT_EQ(controls.rightJoystick.axes.y, -1);
}

}  // namespace game
