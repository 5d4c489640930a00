#include "game/framework/scene/controls.h"

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/scrolling.h"
#include "tests/engine_test.h"

namespace game {
namespace {

using namespace engine;
using namespace engine::ui::canvas;

class ControlsTest : public EngineTest {
protected:
    template <class T> static T& Make(const char* name, Transform* parent) {
        return SceneObject::Create(name, parent).Add<T>();
    }

    Transform& screen_ = SceneObject::Create("Canvas").Add<Canvas>().GetTransform();
};

TEST_F(ControlsTest, ADisabledButtonLooksIt) {
    auto& button = Make<Button>("button", &screen_);
    auto& plate = button.GetObject().Add<Image>();
    auto& label = Make<Label>("label", &button.GetTransform());
    button.target = &plate;
    FullyEnabled(button, false, 0.5f);
    EXPECT_FALSE(IsEnabledActiveAndInteractable(button));
    EXPECT_FLOAT_EQ(plate.colour.a, 0.2f);
    EXPECT_FLOAT_EQ(label.colour.a, 0.4f);
    FullyEnabled(button, true, 0.5f);
    EXPECT_TRUE(IsEnabledActiveAndInteractable(button));
    EXPECT_FLOAT_EQ(plate.colour.a, 0.5f);
    EXPECT_FLOAT_EQ(label.colour.a, 1);
    button.GetObject().SetActive(false);
    EXPECT_FALSE(IsEnabledActiveAndInteractable(button));
}

TEST_F(ControlsTest, ARectangleFillsItsNewParent) {
    auto& parent = Make<RectTransform>("parent", &screen_);
    parent.SetSizeDelta({300, 200});
    auto& child = Make<RectTransform>("child", nullptr);
    child.GetTransform().SetLocalEulerAngles({0, 0, 30});
    AffixToAndFill(child, parent.GetTransform());
    const Rect filled = child.Local();
    EXPECT_EQ(filled.width, 300);
    EXPECT_EQ(filled.height, 200);
    EXPECT_TRUE(Near(child.Corners()[0], parent.Corners()[0]));
}

TEST_F(ControlsTest, AScrollViewComesToRestWhereItIsPredicted) {
    auto& view = Make<ScrollView>("view", &screen_);
    auto& content = Make<RectTransform>("content", &view.GetTransform());
    view.content = &content;
    view.movement = Scrolling::Movement::Unrestricted;
    EXPECT_EQ(PredictStoppingPosition(view), Vec2());
    view.velocity = {-500, 100};
    const Vec2 predicted = PredictStoppingPosition(view);
    EXPECT_LT(predicted.x, -200);
    EXPECT_EQ(predicted.y, 0);
    for (int frame = 0; frame < 500; frame++) Loop::Step(0.02);
    EXPECT_NEAR(content.Anchored().x, predicted.x, 1);

    for (const float never : {1.f, 1.5f}) {
        view.velocity = {10, 0};
        view.deceleration = never;
        PredictStoppingPosition(view);
    }
}

TEST_F(ControlsTest, AScrollViewShowsAChild) {
    auto& view = Make<ScrollView>("view", &screen_);
    auto& viewport = Make<RectTransform>("viewport", &view.GetTransform());
    auto& content = Make<RectTransform>("content", &viewport.GetTransform());
    auto& row = Make<RectTransform>("row", &content.GetTransform());
    view.viewport = &viewport;
    view.content = &content;
    viewport.SetAnchored({10, 20});
    row.SetAnchored({0, -300});
    EXPECT_EQ(GetSnapToPositionToBringChildIntoView(view, row), Vec2(-10, 280));
    ResetContentHeight(view, 700);
    EXPECT_EQ(content.SizeDelta(), Vec2(100, 700));
}

}  // namespace
}  // namespace game
