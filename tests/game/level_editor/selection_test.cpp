#include "engine/render/material.h"
#include "engine/render/outline.h"
#include "engine/render/renderer.h"
#include "game/editor/viewport/box_object_selector.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "game/editor/viewport/object_selector.h"
#include "game/editor/viewport/pixel_perfect_selection.h"
#include "game/editor/viewport/scene_raycaster.h"
#include "tests/game/level_editor/editor_fixture.h"
#include "tests/game/level_editor/viewport_fixture.h"

namespace game {
namespace {

using Texts = std::vector<std::string>;

Texts NamesOf(SelectionSet::Objects objects) {
    Texts names;
    for (const auto& object : objects) names.push_back(object->Name());
    return names;
}

class SelectionTest : public EngineTest {
protected:
    SelectionSet set_;
    SceneObject &a_ = SceneObject::Create("a"), &b_ = SceneObject::Create("b");
    SceneObject& below_ = SceneObject::Create("below", &SceneObject::Create("between", &a_.GetTransform()).GetTransform());

    Texts told_;
    Texts Told() { return std::exchange(told_, {}); }
    const Subscription each_ = set_.onObjectSelectionChanged.Add(
        [&](SceneObject& object, bool on) { told_.push_back((on ? "+" : "-") + object.Name()); });
    const Subscription change_ = set_.onSelectionChanged.Add([&] { told_.push_back("changed"); });
    const Subscription any_ =
        set_.onSelectionEmptiedOrPopulated.Add([&](bool some) { told_.push_back(some ? "some" : "none"); });
};

TEST_F(SelectionTest, TellsOnlyWhatChanges) {
    set_.ClearSelection();
    EXPECT_FALSE(set_.RemoveFromSelection(&a_));
    EXPECT_EQ(Told(), Texts{});
    set_.SelectObject(&a_);
    EXPECT_EQ(Told(), (Texts{"+a", "changed", "some"}));
    set_.SelectObject(&b_);
    EXPECT_EQ(Told(), (Texts{"-a", "+b", "changed"}));
    EXPECT_TRUE(set_.AddToSelection(&a_));
    Told();
    set_.SelectObjects(std::array{&a_, &b_, &a_});
    EXPECT_EQ(Told(), Texts{});
    EXPECT_EQ(NamesOf(set_.Selected()), (Texts{"b", "a"}));

    DestroyNow(&b_);
    EXPECT_EQ(set_.FirstSelected(), &a_);
    set_.ClearSelection();
    EXPECT_EQ(Told(), (Texts{"-a", "changed", "none"}));
}

TEST_F(SelectionTest, CountsEachTreeOnceAndReachesAllOfIt) {
    const auto& receiver = below_.Add<SelectableComponent>();
    below_.SetActive(false);
    set_.SelectObject(&a_);
    EXPECT_TRUE(receiver.Selected());
    set_.SelectObjects(std::array{&below_, &b_, &a_});
    EXPECT_EQ(NamesOf(set_.SelectedAncestors()), (Texts{"b", "a"}));
}

TEST_F(SelectionTest, RefusesChangesFromItsHandlersAndRecovers) {
    Subscription meddler = set_.onSelectionChanged.Add([&] { set_.SelectObject(&b_); });
    EXPECT_THROW(set_.SelectObject(&a_), InvalidOperation);
    EXPECT_EQ(NamesOf(set_.Selected()), Texts{"a"});
    meddler.End();
    EXPECT_TRUE(set_.AddToSelection(&b_));
}

TEST_F(SelectionTest, DestroysWhatTheFilterAccepts) {
    const Ref<SceneObject> doomed = &a_;
    set_.SelectObjects(std::array{&a_, &b_});
    Told();
    set_.DestroySelectedObjects([](SceneObject& object) { return object.Name() == "a"; });
    Frame();
    EXPECT_FALSE(doomed);
    EXPECT_EQ(Told(), (Texts{"-a", "changed"}));
}

// Draws pictures, since the selection by mouse needs them.
class PickTest : public EngineTest {
protected:
    PickTest() : EngineTest({.content = {"content"}, .firstScene = false, .size = {320, 180}}) {
        SceneObject& eye = SceneObject::Create("eye");
        eye.SetTag("MainCamera");
        eye.Add<Camera>();
    }
    static Renderer& Cube(Vec3 at, float size) {
        SceneObject& cube = Assets::Instantiate("Primitives/Cube");
        cube.GetTransform().SetPosition(at);
        cube.GetTransform().SetLocalScale(Vec3::One() * size);
        cube.Add<SetupSelectableObject>();
        return *cube.Get<Renderer>();
    }
    static Renderer* PickAt(Vec3 world) {
        const Vec3 pixel = Camera::Main()->ToScreen(world);
        return PixelPerfectSelection::GetRendererAtScreenPoint(int(pixel.x), int(pixel.y));
    }
};

TEST_F(PickTest, FindsWhatIsDrawnAtThePixel) {
    Renderer &near = Cube({2, 1, 5}, 1), &far = Cube({4, 2, 10}, 4), &refused = Cube({-2, 0, 5}, 1);
    const Subscription veto = PixelPerfectSelection::ValidateSelectableRenderer.Add(
        [&](Renderer& renderer, ValidationArgs& validation) { validation.isInvalid = &renderer == &refused; });
    EXPECT_EQ(PickAt({2, 1, 4.5f}), &near);
    EXPECT_EQ(PickAt({2.45f, 1, 4.5f}), &near);
    EXPECT_EQ(PickAt({2.55f, 1, 4.5f}), &far);
    EXPECT_EQ(PickAt({-2, 0, 5}), nullptr);
    EXPECT_EQ(PickAt({0, -2, 5}), nullptr);

    Renderer& plot = Cube({2, 1, 5}, 3);
    EXPECT_EQ(PickAt({2, 1, 4.5f}), &plot);
    plot.OwnMaterial().SetQueue(3000);
    EXPECT_EQ(PickAt({2, 1, 4.5f}), &near) << "what stands in something translucent can be reached";
    EXPECT_EQ(PickAt({0.8f, -0.2f, 3.5f}), &plot);

    Renderer& pane = Cube({0, 0, 3}, 0.5f);
    pane.OwnMaterial().SetQueue(3000);
    Cube({0, 0, 9}, 3);
    EXPECT_EQ(PickAt({0, 0, 2.75f}), &pane) << "and what is in front of something else can be picked, too";
}

TEST_F(PickTest, RaysPassWhatIsIgnoredAndForgiveNearMisses) {
    const Ref<SceneObject> near[] = {&Cube({0, 0, 5}, 1).GetObject()};
    Cube({0, 0, 10}, 1);
    auto& caster = SceneObject::Create("caster").Add<MultiLayerRaycaster>();
    caster.raycastLayerMask = 1;
    EXPECT_NEAR(caster.TryRaycast({{}, Vec3::Forward()}, 100)->distance, 4.5, 0.01);
    EXPECT_NEAR(caster.TryRaycast({{}, Vec3::Forward()}, 100, near)->distance, 9.5, 0.01);
    EXPECT_FALSE(caster.TryRaycast({{}, Vec3::Forward()}, 8, near));
    EXPECT_TRUE(caster.TryRaycast({{0.55f, 0, 0}, Vec3::Forward()}, 100));
    EXPECT_FALSE(caster.TryRaycast({{0.65f, 0, 0}, Vec3::Forward()}, 100));
}

TEST_F(ViewportTest, ABoxTakesWhatItTouchesOnce) {
    SceneObject &inside = Put(kCrate, {0, 0, -20}), &fixed = Put(kCrate, {2, 0, -20}), &behind = Put(kCrate, {0, 80, -140});
    fixed.Get<RuntimeEditableEntity>()->notSelectable = true;
    Put(kCrate, {15, 0, -20});
    Select({&behind});

    ClickOn("tool_box");
    EXPECT_FALSE(Selection::AnyObjectsSelected());
    const Vec3 camera = ViewCamera::Active()->GetTransform().Position();
    DragMouse(Seen({5, 0, -25}), Seen({-5, 0, -10}));
    ASSERT_EQ(Selection::Selected().size(), 1u);
    EXPECT_EQ(Selection::FirstSelected(), &inside);
    EXPECT_TRUE(IsNear(ViewCamera::Active()->GetTransform().Position(), camera)) << "the drag was the box's alone";
    EXPECT_FALSE(Find::First<BoxObjectSelector>()->Enabled());
}

TEST_F(ViewportTest, ABoxMissesTheEmptyCornerOfATurnedProp) {
    SceneObject& wall = Put(kBarrier, {0, 0, -20}, 45);
    wall.GetTransform().SetLocalScale({5, 1, 1});
    const auto touches = [&](Vec3 at) {
        std::vector<SceneObject*> found;
        BoxObjectSelector::AddEntitiesTouchingScreenRect({Seen(at).x - 3, Seen(at).y - 3, 6, 6}, found);
        return std::ranges::count(found, &wall) > 0;
    };
    EXPECT_TRUE(touches({6, 0.5f, -26}));
    EXPECT_FALSE(touches(GetRendererBounds(wall).Min() + Vec3{0.3f, 0, 0.3f}));
}

TEST_F(ViewportTest, OnlyAShortStillClickOnNothingDeselects) {
    SceneObject& crate = Put(kCrate, {0, 0, -20});
    const Vec2 nothing = Seen({15, 0, -30});
    const auto stays = [&](auto gesture) {
        Select({&crate});
        gesture();
        return Selection::IsSelected(&crate);
    };
    EXPECT_FALSE(stays([&] { ClickOn(nothing); }));
    EXPECT_TRUE(stays([&] { DragMouse(nothing, nothing + Vec2{30, 0}); }));
    EXPECT_TRUE(stays([&] { Point(nothing, {Key::MouseLeft}), Run(0.6), LetGo(); }));
    EXPECT_TRUE(stays([&] { ClickOn("tool_move"); }));
    EXPECT_TRUE(stays([&] {
        const auto lock = ObjectSelector::LockSelection();
        ClickOn(nothing);
    }));
}

TEST_F(ViewportTest, GroupingIsOneStepAndDropsAnEmptiedGroup) {
    SceneObject &one = Put(kCrate, {0, 0, -20}), &other = Put(kCrate, {4, 0, -20});
    const Ref<SceneObject> members[] = {&one, &other}, old = &Grouping::CreateGroup(std::span(members).first(1), "Old");
    Run(0.1);
    UndoManager::ClearBuffers();
    const Texts before = Listing();

    Select({&one, &other});
    GroupSelectionHelper::GroupSelectedObjects();
    Run(0.1);
    EXPECT_FALSE(old);
    EXPECT_EQ(Selection::FirstSelected()->GetTransform().Children().size(), 2u);
    EXPECT_TRUE(IsNear(Selection::FirstSelected()->GetTransform().Position(), {2, 0, -20}));
    EXPECT_TRUE(IsNear(other.GetTransform().Position(), {4, 0, -20}));
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(Listing(), before);
}

class OutlineTest : public EditorTest {};

TEST_F(OutlineTest, OnlyWhatIsSelectedHasAnOutline) {
    Open(Template("Empty Field"));
    Place("one"), Place("two");
    for (const char* chosen : {"one", "two", "one"}) {
        Selection::SelectObject(Named(chosen));
        Run(0.1);
        for (const char* each : {"one", "two"})
            EXPECT_EQ(HasOutline(*Named(each)), std::string_view(each) == chosen) << each;
    }
    Selection::ClearSelection();
    EXPECT_FALSE(HasOutline(*Named("one")));
}

}  // namespace
}  // namespace game
