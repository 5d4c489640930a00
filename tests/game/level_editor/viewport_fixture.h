#pragma once

#include "engine/input/device.h"
#include "engine/input/on_screen.h"
#include "game/editor/catalog/spawnable_asset.h"
#include "game/editor/handles/input_settings.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/scene/bounds.h"
#include "tests/game/level_editor/editor_fixture.h"

namespace game {

// The editor with an empty field, a mouse and a keyboard.
class ViewportTest : public EditorTest {
protected:
    ViewportTest() { Open(Template("Empty Field")); }
    ~ViewportTest() override {
        EXPECT_EQ(complaints_, std::vector<std::string>());
        InputSettings::EnableTransformInWorldSpace(false);
        InputSettings::EnableTransformFromCenterPoint(true);
    }

    static constexpr const char *kCrate = "Props/Obstacles/crate", *kBarrier = "Props/Obstacles/barrier";

    // Adds a prop that can't be undone.
    static SceneObject& Put(std::string_view prop, Vec3 position, float yaw = 0) {
        SceneObject& object = SceneObjectUtils::InstantiateProp(Assets::Load<SpawnableAssetMetadata>(prop)->asset);
        object.GetTransform().SetPose(position, Quat::Euler({0, yaw, 0}));
        return object;
    }
    static void Select(std::initializer_list<SceneObject*> objects) {
        Selection::SelectObjects(objects);
        Run(0.05);
    }
    static int UndoAll() {
        int steps = 0;
        for (; UndoManager::CanUndo(); steps++) UndoManager::Undo();
        Frame();
        return steps;
    }

    static Vec2 Seen(Vec3 world) { return Flat(ViewCamera::Active()->ToScreen(world)); }
    static Vec2 Control(std::string_view nameOrText) { return Input::findOnScreen(nameOrText).value(); }
    static Vec3 Middle(const SceneObject& object) { return UnalignedBounds(&object).GetCenter(); }

    void Point(Vec2 at, List<Key> buttons = {}) {
        mouse_->Queue({.position = at, .buttons = buttons});
        Frame();
    }
    void Grab(Vec2 from, Vec2 to, Key button = Key::MouseLeft) {  // drags, and keeps the button pressed
        Point(from), Frame();
        for (int step = 0; step <= 20; step++) Point(Lerp(from, to, float(step) / 20), {button});
    }
    void LetGo() { Point(Input::MousePosition()), Run(0.05); }
    void DragMouse(Vec2 from, Vec2 to) { Grab(from, to), LetGo(); }
    void ClickOn(Vec2 at) { Point(at), Point(at, {Key::MouseLeft}), LetGo(); }
    void ClickOn(std::string_view control) { ClickOn(Control(control)); }
    void HoldKeys(List<Key> keys) { keyboard_->Queue(keys), Frame(); }

    const std::shared_ptr<Mouse> mouse_ = Mouse::Add("Mouse");
    const std::shared_ptr<Keyboard> keyboard_ = Keyboard::Add("Keyboard");
};

inline testing::AssertionResult IsNear(Vec3 is, Vec3 shall, float within = 0.02f) {
    if (Distance(is, shall) <= within) return testing::AssertionSuccess();
    return testing::AssertionFailure() << fmt::format("{},{},{} is not {},{},{}", is.x, is.y, is.z, shall.x, shall.y,
                                                      shall.z);
}

}  // namespace game
