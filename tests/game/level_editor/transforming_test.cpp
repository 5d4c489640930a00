#include "engine/ui/event_system.h"
#include "game/editor/gizmos/move_transform_gizmo.h"
#include "game/editor/gizmos/rotate_transform_gizmo.h"
#include "game/editor/gizmos/scale_rect_transform_gizmo.h"
#include "game/editor/gizmos/scale_transform_gizmo.h"
#include "game/editor/handles/drag_detection.h"
#include "game/editor/handles/rotation_handles.h"
#include "game/editor/ring/positioners.h"
#include "game/editor/viewport/grid.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "game/screens/levels/screenshot_ui.h"
#include "tests/game/level_editor/viewport_fixture.h"

namespace game {
namespace {

TEST(TransformMaths, ScalesNeverVanishAndStayMirrored) {
    const struct {
        float initial, delta, scaled;
    } cases[] = {{2, 1.5f, 3},           {2, 0, 0.001f}, {0, 0.5f, 0.5f}, {-0.0005f, 1, -1.0005f},
                 {1, -0.0001f, -0.001f}, {-2, 2, -4}};
    for (const auto& [initial, delta, scaled] : cases)
        EXPECT_FLOAT_EQ(TransformationUtils::CalculateScale({1, initial, 1}, {1, delta, 1}).y, scaled)
            << initial << " by " << delta;
    EXPECT_EQ(TransformToolsHelper::ApplyScaleLimits({-2, 1, 0.1f}, {true, 1.5f, 0.5f, {}, {}}), (Vec3{-1.5f, 1, 0.5f}));
}

TEST(TransformMaths, Steps) {
    for (const auto& [raw, stepped] : {std::pair{22.5f, 30.f}, {37.5f, 30.f}, {7.4f, 0.f}, {-8.f, -15.f}})
        EXPECT_EQ(StepTo(raw, 15), stepped);
    for (const auto& [from, to] : {std::pair{30.f, 90.f}, {90.f, 180.f}, {93.f, 180.f}, {91.f, 181.f}})
        EXPECT_FLOAT_EQ(from + RotationHandleBase::TurnToNextStep(from, 90), to);
}

TEST(TransformMaths, ARayFindsTheNearestPartOfAShape) {
    const Vec3 segment[] = {{0, 0, 5}, {2, 0, 5}};
    EXPECT_FLOAT_EQ(DistanceToLine(segment, {{1, 3, 0}, Vec3::Forward()}), 3);
    EXPECT_FLOAT_EQ(DistanceToLine(segment, {{6, 3, 0}, Vec3::Forward()}), 5) << "beyond its end";
    EXPECT_FLOAT_EQ(DistanceToLine(segment, {{0, 2, 5}, Vec3::Right()}), 2) << "parallel";
    Points square;
    AddQuad({0, 0, 5}, Vec3::Right(), Vec3::Up(), 1, square);
    EXPECT_FLOAT_EQ(DistanceToPlanes(square, {{3, 4, 0}, Vec3::Forward()}), 5);
    EXPECT_EQ(DistanceToPlanes(square, {{0, 0, 6}, Vec3::Forward()}), kInfinity) << "behind";
}

TEST(TransformMaths, ARingIsFittedIntoTheScreen) {
    const Rect area{100, 100, 800, 400};
    const struct {
        Rect ring;
        std::optional<Rect> fitted;
    } cases[] = {{{400, 200, 200, 200}, {{400, 200, 200, 200}}},
                 {{-500, -700, 2000, 2000}, {{300, 100, 400, 400}}},
                 {{780, 200, 200, 200}, {{780, 240, 120, 120}}},
                 {{850, 200, 200, 200}, {{820, 260, 80, 80}}},
                 {{900, 200, 200, 200}, {}}};
    for (const auto& [ring, fitted] : cases) EXPECT_EQ(DefaultPositioner::FitToScreen(ring, area, 80), fitted) << ring.x;
}

class TransformingTest : public ViewportTest {
protected:
    SceneObject &crate_ = Put(kCrate, {0, 0, -20}), &other_ = Put(kCrate, {8, 0, -20});
    Transform &at_ = crate_.GetTransform(), &otherAt_ = other_.GetTransform();

    // The length of the gizmo's arm in the world.
    static float Arm(const TransformGizmo& gizmo) {
        return gizmo.style->handleLength * gizmo.GetDistanceMultiplier(gizmo.Pivot());
    }
    template <class G> G& Choose(std::string_view tool) {
        ClickOn(tool);
        return *Find::First<G>();
    }
    static TransformToolsHelper& Helper() { return *Find::First<TransformToolsHelper>(); }
};

TEST_F(TransformingTest, AnArrowMovesAlongItsAxisAndASquareInItsPlane) {
    Select({&crate_});
    const auto& gizmo = Choose<MoveTransformGizmo>("tool_move");
    const Vec3 tip = gizmo.Pivot() + Vec3::Right() * Arm(gizmo);
    DragMouse(Seen(tip), Seen(tip + Vec3{5, 0, 0}) + Vec2{0, 60});
    EXPECT_TRUE(IsNear(at_.Position(), {5, 0, -20}, 0.1f));

    const Vec3 from = at_.Position(),
               square = gizmo.Pivot() + Vec3{-1, 0, -1} * (0.025f * gizmo.GetDistanceMultiplier(gizmo.Pivot()));
    DragMouse(Seen(square), Seen(square + Vec3{-3, 0, 7}));
    EXPECT_TRUE(IsNear(at_.Position(), from + Vec3{-3, 0, 7}));
    EXPECT_EQ(UndoAll(), 2);
    EXPECT_TRUE(IsNear(at_.Position(), {0, 0, -20}));
}

TEST_F(TransformingTest, ADragThatIsInterruptedLeavesNothing) {
    const std::pair<const char*, std::function<void()>> interruptions[] = {
        {"selection", [&] { Selection::AddToSelection(&other_); }},
        {"tool", [&] { Find::First<MoveTransformGizmo>()->SetEnabled(false); }},
    };
    ClickOn("tool_move");
    for (const auto& [name, interrupt] : interruptions) {
        Select({&crate_});
        const auto& gizmo = *Find::First<MoveTransformGizmo>();
        const Vec2 tip = Seen(gizmo.Pivot() + Vec3::Right() * Arm(gizmo));
        Grab(tip, tip + Vec2{80, 0});
        ASSERT_GT(at_.Position().x, 1);
        interrupt();
        Point(tip + Vec2{120, 0}, {Key::MouseLeft});
        LetGo();
        EXPECT_TRUE(IsNear(at_.Position(), {0, 0, -20})) << name;
        EXPECT_FALSE(UndoManager::CanUndo()) << name;
    }
}

TEST_F(TransformingTest, ARingTurnsInStepsAboutTheCommonCentreOrEachPivot) {
    Select({&crate_, &other_});
    const auto& gizmo = Choose<RotateTransformGizmo>("tool_rotate");
    ClickOn("option_steps");
    const auto turnRight = [&] {
        const Vec3 grip = gizmo.Pivot() + Normalise(Vec3{0.6f, 0, -1}) * Arm(gizmo);
        DragMouse(Seen(grip), Seen(grip - Vec3::Right() * (0.3f * gizmo.GetDistanceMultiplier(gizmo.Pivot()))));
        EXPECT_NEAR(std::remainder(at_.EulerAngles().y, 15), 0, 0.01);
        EXPECT_GT(at_.EulerAngles().y, 60);
    };
    turnRight();
    EXPECT_TRUE(IsNear(at_.Position(), Vec3{4, 0, -20} + at_.Rotation() * Vec3{-4, 0, 0}));
    EXPECT_EQ(UndoAll(), 1);

    ClickOn("option_centre");
    turnRight();
    EXPECT_TRUE(IsNear(at_.Position(), {0, 0, -20}));
    EXPECT_TRUE(IsNear(otherAt_.Position(), {8, 0, -20}));
}

TEST_F(TransformingTest, AFaceStretchesWhileTheOppositeOneStays) {
    at_.SetLocalScale(Vec3::One() * 8);
    Select({&crate_});
    Choose<ScaleRectTransformGizmo>("tool_scale");
    const Bounds before = GetRendererBounds(crate_);
    const Vec3 face = before.centre - Vec3::Right() * before.half.x;
    DragMouse(Seen(face), Seen(face - Vec3::Right() * before.half.x));
    EXPECT_TRUE(IsNear(at_.LocalScale(), {12, 8, 8}, 0.1f));
    EXPECT_TRUE(IsNear(GetRendererBounds(crate_).Max(), before.Max()));

    DragMouse(Seen(Middle(crate_)), Seen(Middle(crate_)) + Vec2{-40, 0});
    EXPECT_LT(at_.LocalScale().y, 7);
    EXPECT_NEAR(GetRendererBounds(crate_).Min().y, before.Min().y, 0.01) << "it still stands";
}

TEST_F(TransformingTest, AnAxisScalesSeveralAboutTheirPivotsWithinTheirLimits) {
    other_.Add<EntityScaleLimits>().limits.uniformMax = 1.5f;
    Select({&crate_, &other_});
    const Vec3 middle = Middle(crate_);
    const auto& gizmo = Choose<ScaleTransformGizmo>("tool_scale");
    ClickOn("option_steps");
    const Vec3 arm = Vec3::Right() * Arm(gizmo);
    DragMouse(Seen(gizmo.Pivot() + arm), Seen(gizmo.Pivot() + arm * 2));
    EXPECT_TRUE(IsNear(at_.LocalScale(), {2, 1, 1}));
    EXPECT_TRUE(IsNear(otherAt_.LocalScale(), {1.5f, 1, 1}));

    ClickOn("option_mirror_x");
    EXPECT_TRUE(IsNear(at_.LocalScale(), {-2, 1, 1}));
    ClickOn("option_unscale");
    EXPECT_TRUE(IsNear(at_.LocalScale(), {1, 1, 1}));
    EXPECT_TRUE(IsNear(Middle(crate_), middle));
    EXPECT_EQ(UndoAll(), 3);
}

TEST_F(TransformingTest, GroupsTurnAsTheirMembersAndProtectionsHold) {
    other_.Add<TransformationProtections>().prohibitRotation = true;
    const Ref<SceneObject> members[] = {&crate_, &other_};
    SceneObject& group = Grouping::CreateGroup(members);
    const TransformationItems turning = TransformableSelection::GetSelection(TransformationType::Rotation);
    ASSERT_EQ(turning.size(), 1u);
    EXPECT_EQ(turning[0].target.Get(), &crate_);
    EXPECT_TRUE(IsNear(turning[0].GetCurrentWorldPivot(), Middle(group)));
    EXPECT_EQ(TransformableSelection::GetSelection(TransformationType::Position).at(0).target.Get(), &group);
}

TEST_F(TransformingTest, WhatIsVetoedGoesBackAndTheRestCounts) {
    Select({&crate_, &other_});
    const Subscription veto = Helper().beforeCommitTransformationChange.Add(
        [&](Transform& moved, ValidationArgs& validation) { validation.isInvalid = &moved == &otherAt_; });
    Helper().TransformSelection(TransformationType::Position,
                                [](const TransformationItem& item) { item.GetTransform().SetPosition({}); });
    EXPECT_TRUE(IsNear(at_.Position(), {}));
    EXPECT_TRUE(IsNear(otherAt_.Position(), {8, 0, -20}));
    EXPECT_EQ(UndoAll(), 1);
}

TEST_F(TransformingTest, TheHandlesOfTheRing) {
    Select({&crate_});
    DragMouse(Control("handle_lift"), Control("handle_lift") + Vec2{30, 50});
    EXPECT_GT(at_.Position().y, 2);
    EXPECT_TRUE(IsNear(at_.Position() * Vec3{1, 0, 1}, {0, 0, -20}));
    const float height = at_.Position().y;
    DragMouse(Control("handle_slide"), Control("handle_slide") + Vec2{30, 50});
    EXPECT_EQ(at_.Position().y, height);
    EXPECT_GT(at_.Position().z, -18);
    EXPECT_EQ(UndoAll(), 2);

    const Vec2 centre = Control("handle_carry"), spoke = Control("handle_turn") - centre;
    DragMouse(centre + spoke, centre + Vec2{spoke.y, -spoke.x});
    EXPECT_NEAR(at_.EulerAngles().y, 90, 0.1);
    for (const float next : {135, 180, 225, 270, 315}) {
        ClickOn("handle_turn");
        EXPECT_NEAR(at_.EulerAngles().y, next, 1);
    }

    DragMouse(Control("handle_grow"), centre + (Control("handle_grow") - centre) * 2);
    EXPECT_NEAR(at_.LocalScale().y, 2, 0.01);
    EXPECT_NEAR(GetRendererBounds(crate_).Min().y, 0, 0.05);
}

TEST_F(TransformingTest, CarryingFollowsTheGroundAndEndsAtTheEdgeOfTheScreen) {
    SceneObject& container = Put("Props/Obstacles/container", {-8, 0, -10});
    at_.SetRotation(Quat::Euler({20, 30, 0}));
    Select({&crate_});
    const Vec3 roof{-8, GetRendererBounds(container).Max().y, -10};
    DragMouse(Control("handle_carry"), Control("handle_carry") + Seen(roof) - Seen(at_.Position()));
    EXPECT_TRUE(IsNear(at_.Position(), roof, 0.3f));
    EXPECT_TRUE(IsNear(at_.Up(), Vec3::Up()));
    EXPECT_NEAR(at_.EulerAngles().y, 30, 0.01);

    DragMouse(Control("handle_carry"), {ScreenSize().x / 2, -30});
    EXPECT_TRUE(IsNear(at_.Position(), roof, 0.3f));
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_FALSE(DragHandleDetector::IsHandleActive());
    Run(0.1);
    EXPECT_TRUE(Input::findOnScreen("handle_turn")) << "the other handles are back";
}

TEST_F(TransformingTest, AFingerMovesTheGizmoOrElseTheFreeCamera) {
    const auto screen = Touchscreen::Add("Fingers");
    const auto swipe = [&](Vec2 from, Vec2 by) {
        for (int step = 0; step <= 6; step++) {
            const TouchPhase phase = step == 0 ? TouchPhase::Began : step == 6 ? TouchPhase::Ended : TouchPhase::Moved;
            screen->Queue({.position = from + by * (float(step) / 6), .phase = phase});
            Frame();
        }
        Run(0.6);
    };
    ClickOn("editor_drone");
    Select({&crate_});
    const auto& gizmo = Choose<MoveTransformGizmo>("tool_move");
    const Transform& eye = ViewCamera::Active()->GetTransform();
    const Vec3 eyeAtFirst = eye.Position();

    swipe(Seen(gizmo.Pivot() + Vec3::Right() * Arm(gizmo)), {60, 0});
    EXPECT_GT(at_.Position().x, 2);
    EXPECT_TRUE(IsNear(eye.Position(), eyeAtFirst));

    swipe(Seen({10, 0, -40}), {0, -60});
    EXPECT_GT(eye.Position().z, eyeAtFirst.z + 1);
    EXPECT_NEAR(eye.Position().y, eyeAtFirst.y, 0.01);
    EXPECT_TRUE(Selection::IsSelected(&crate_));

    swipe(Seen({10, 0, -30}), {});
    EXPECT_FALSE(Selection::AnyObjectsSelected()) << "a tap on nothing";
}

TEST_F(ViewportTest, APictureOfTheLevelHidesTheEditorsMarksForAMomentOnly) {
    const auto& grid = *Find::First<SceneEditorGrid>()->renderer;
    ASSERT_TRUE(grid.Enabled());
    const auto level = std::make_shared<PublishedLevel>();
    ScreenshotUI::TakeScreenshot(*level);
    EXPECT_TRUE(grid.Enabled());
    EXPECT_TRUE(level->screenshotLocal && level->thumbnailLocal);
}

TEST_F(ViewportTest, TheFreeCameraLooksFliesAndStaysAboveTheGround) {
    ClickOn("editor_drone");
    const Transform& eye = ViewCamera::Active()->GetTransform();
    const Vec2 middle = ScreenSize() / 2;
    DragMouse(Control("tab_props"), middle);
    Grab(Control("tab_props"), middle, Key::MouseRight), LetGo();
    EXPECT_NEAR(DeltaAngle(0, eye.EulerAngles().y), 0, 0.01) << "these began on the interface";

    Grab(middle, middle + Vec2{100, -380}, Key::MouseRight);
    Run(0.3);
    EXPECT_GT(DeltaAngle(0, eye.EulerAngles().y), 10);
    EXPECT_NEAR(eye.EulerAngles().x, 80, 6.01);
    HoldKeys({Key::W, Key::LeftShift});
    Run(2);
    EXPECT_NEAR(eye.Position().y, 1, 0.3);
    EXPECT_FALSE(Screen::CursorShown());
    EXPECT_FALSE(ui::EventSystem::IsEditingText());
    HoldKeys({}), LetGo();
    EXPECT_TRUE(Screen::CursorShown());

    const Vec3 before = eye.Position();
    Grab(middle, middle + Vec2{300, 0}, Key::MouseMiddle), LetGo();
    Run(0.5);
    EXPECT_GT(Distance(eye.Position(), before), 5) << "the middle button drags the ground along";
    const Vec3 dragged = eye.Position();
    Grab(middle, middle + Vec2{1, 0}, Key::MouseMiddle), LetGo();
    EXPECT_GT(Distance(eye.Position(), dragged), 0.01) << "however slowly";
}

TEST_F(ViewportTest, ADoubleClickFliesTheFreeCameraThere) {
    ClickOn("editor_drone");
    Run(0.6);
    const Vec2 spot = Seen({10, 0, -20});
    ClickOn(spot), ClickOn(spot);
    Run(1);
    const Transform& eye = ViewCamera::Active()->GetTransform();
    EXPECT_TRUE(IsNear(eye.Position() + eye.Forward() * 10, {10, 0, -20}, 0.1f));
}

}  // namespace
}  // namespace game
