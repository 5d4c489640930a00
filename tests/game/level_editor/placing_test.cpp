#include "engine/core/random.h"
#include "engine/ui/canvas/scrolling.h"
#include "game/editor/brushes/prop_brushes.h"
#include "game/editor/catalog/asset_activation_ui.h"
#include "game/editor/filtering/filters.h"
#include "game/editor/placement/prop_drag_activator.h"
#include "tests/game/level_editor/viewport_fixture.h"

namespace game {
namespace {

class PlacingTest : public ViewportTest {
protected:
    static std::vector<std::string> Offered() {
        std::vector<std::string> names;
        for (const auto* button : Find::All<AssetActivationButton>()) names.push_back(button->Data()->DisplayName());
        std::ranges::sort(names);
        return names;
    }
    static void Search(std::string text) {
        Find::First<AssetActivationUI>()->Get<canvas::InputField>(Where::Below)->Set(std::move(text));
        Run(0.1);
    }
    static canvas::ScrollView& Scroller() {
        return *Find::First<AssetActivationUI>()->Get<canvas::ScrollView>(Where::Below);
    }
    static std::vector<SceneObject*> Placed() {
        std::vector<SceneObject*> props;
        for (const auto* entity : Find::All<RuntimeEditableEntity>())
            if (!entity->IsPredefinedObject() && !entity->GetTransform().Parent()) props.push_back(&entity->GetObject());
        return props;
    }
    void Pull(std::string_view prop, Vec2 to) {  // drags the prop out of the list, and keeps the button pressed
        const Vec2 button = Control(prop);
        Grab(button, button + Vec2{80, 0});
        for (int frame = 0; frame < 60; frame++) Point(to + Vec2{float(frame % 2) * 0.01f, 0}, {Key::MouseLeft});
    }
};

TEST_F(PlacingTest, SearchAndCategoriesNarrowThePickerTogether) {
    const std::size_t atFirst = Offered().size();
    EXPECT_LT(atFirst, 35u) << "only the rows in view have buttons";
    Scroller().SetPosition({0, 0});
    Search("  KICK   big");
    EXPECT_EQ(Offered(), std::vector<std::string>{"Big Kicker"});
    EXPECT_TRUE(Input::findOnScreen("Big Kicker"));

    auto& categories = *Find::First<CategoryFilter>(Inactive::Include);
    categories.ToggleActive();
    Run(0.1);
    const auto controls = Find::All<CategoryFilterControl>();
    const auto* ramps = *std::ranges::find(controls, "ramps", &CategoryFilterControl::Category);
    ramps->toggleBox->Set(false);
    Search("");
    EXPECT_EQ(std::ranges::count(Offered(), "Big Kicker"), 0);
    categories.ClearFilters(), categories.ToggleActive();
    Run(0.1);
    EXPECT_EQ(Offered().size(), atFirst);
}

TEST_F(PlacingTest, APropLandsWhereItsGhostStoodAsOneStep) {
    const Bytes before = Save();
    Pull("Hill", Seen({10, 0, -20}));
    EXPECT_EQ(Save(), before) << "a ghost is no part of the level";
    LetGo();
    ASSERT_EQ(Placed().size(), 1u);
    EXPECT_EQ(Selection::FirstSelected(), Placed()[0]);
    EXPECT_EQ(Placed()[0]->Name(), "Hill");
    EXPECT_TRUE(IsNear(Placed()[0]->GetTransform().Position(), {10, 0, -20}, 0.05f));
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(Save(), before);
}

TEST_F(PlacingTest, OnlyADropOnTheLevelOrATapPlaces) {
    Pull("Hill", Seen({10, 0, -20}));
    Point(Control("tab_objects"), {Key::MouseLeft});
    LetGo();
    EXPECT_TRUE(Placed().empty()) << "dropped on the interface";

    const Vec2 button = Control("Hill");
    ClickOn(button);
    ASSERT_EQ(Placed().size(), 1u);
    EXPECT_LT(Distance(Seen(Placed()[0]->GetTransform().Position()), ScreenSize() / 2), 1);

    Grab(button, button + Vec2{0, 100});
    EXPECT_LT(Scroller().Position().y, 1);
    Point(Seen({10, 0, -20}), {Key::MouseLeft});
    LetGo();
    EXPECT_EQ(Placed().size(), 1u) << "it began as a scroll";
}

TEST_F(PlacingTest, PointsSnapFaceToFaceUnlessControlIsHeld) {
    const auto& standing = *Put(kBarrier, {0, 0, -20}, 30).Get<SnapPointProvider>();
    const Vec3 end = standing.GetSnapPositionWorld(0), outwards = standing.GetSnapRotationWorld(0) * Vec3::Forward();
    const Vec3 nearly = end + standing.GetSnapPositionLocal(0) + Vec3{0.4f, 0, 0.6f};
    Search("barrier");
    Pull("Concrete Barrier", Seen(nearly)), LetGo();
    const auto& joined = *Selection::FirstSelected()->Get<SnapPointProvider>();
    EXPECT_TRUE(IsNear(joined.GetSnapPositionWorld(1), end));
    EXPECT_TRUE(IsNear(joined.GetSnapRotationWorld(1) * Vec3::Forward(), -outwards));

    const Vec3 snapped = joined.GetTransform().Position();
    DragMouse(Control("handle_carry"), Control("handle_carry") + Vec2{0, -14});
    EXPECT_TRUE(IsNear(joined.GetTransform().Position(), snapped)) << "carried a little, it stays";
    HoldKeys({Key::LeftCtrl});
    DragMouse(Control("handle_carry"), Control("handle_carry") + Vec2{0, -14});
    EXPECT_GT(Distance(joined.GetTransform().Position(), snapped), 0.5);
}

TEST_F(PlacingTest, TheBestPairIsNearInTheWorldAndCanBeSeen) {
    const Camera& camera = *ViewCamera::Active();
    const auto provider = [](Vec3 at) -> SnapPointProvider& {
        auto& made = SceneObject::Create("points").Add<SnapPointProvider>();
        made.points = {{}};
        made.GetTransform().SetPosition(at);
        return made;
    };
    const auto best = [&](Vec3 from, std::initializer_list<Vec3> targets) {
        const SnapPointProvider& dragged = provider(from);
        std::vector caches{SnapPointCache::CaptureWorldPoints(&dragged)};
        for (const Vec3 target : targets) caches.push_back(SnapPointCache::CaptureWorldPoints(&provider(target)));
        const auto match = HandleSnapHelper::FindBestSnapPoint(camera, caches, dragged, *Find::First<SnapPointGizmos>());
        return match ? int(std::ranges::find(caches, match->target, &SnapPointCache::Provider) - caches.begin()) - 1 : -1;
    };
    const Vec3 eye = camera.GetTransform().Position(), forward = camera.GetTransform().Forward(), here = eye + forward * 40;
    const Vec3 behind = here + forward * 30, aside = Vec3::Right();
    EXPECT_EQ(best(here, {here + aside * 2.1f}), -1) << "the reach is a twentieth of the distance";
    EXPECT_EQ(best(here, {here + aside * 1.9f}), 0);
    EXPECT_EQ(best(here, {behind}), 0) << "near on the screen is enough";
    EXPECT_EQ(best(here, {behind, here + aside * 0.5f}), 1) << "near in the world counts more";
    EXPECT_EQ(best(here, {here + aside, here + aside}), 0) << "the first of equals";
    EXPECT_EQ(best(eye - forward * 40, {eye - forward * 40}), -1) << "behind the camera";
}

TEST_F(PlacingTest, DeferredDropsWaitForTheirAnswer) {
    const auto& usual = *Find::First<PropDragActivator>();
    auto& deferred = SceneObject::Create("deferred").Add<DeferredPropDragActivator>();
    deferred.raycaster = usual.raycaster, deferred.propPlacer = usual.propPlacer;
    const auto dropTwo = [&] {
        for (const float x : {0, 6}) {
            deferred.StartDrag(*Assets::Load<SpawnableAssetMetadata>(kCrate), -1);
            deferred.UpdateDragPosition(Seen({x, 0, -20}));
            deferred.EndDrag(false);  // both in one frame, as on a slow machine
        }
    };
    dropTwo(), deferred.CancelDeferredActivations(), Frame();
    EXPECT_TRUE(Placed().empty());
    dropTwo(), deferred.CommitDeferredActivations(), Frame();
    EXPECT_EQ(Placed().size(), 2u);
    EXPECT_TRUE(IsNear(Selection::FirstSelected()->GetTransform().Position(), {6, 0, -20}));
}

TEST_F(PlacingTest, AStrokeKeepsItsSpacingAndIsOneStep) {
    ClickOn("tool_scatter");
    Find::First<PropScatterBrush>()->brushKey = "junk";
    Random::Shared().Seed(7);
    EXPECT_TRUE(Placed().empty());
    DragMouse(Seen({-10, 0, -15}), Seen({15, 0, -15}));
    const std::vector<SceneObject*> props = Placed();
    ASSERT_GT(props.size(), 8u);
    for (const SceneObject* one : props) {
        EXPECT_LT(std::abs(one->GetTransform().Position().z + 15), 6.1) << "the radius";
        for (const SceneObject* another : props)
            if (one != another)
                EXPECT_GE(Distance(one->GetTransform().Position(), another->GetTransform().Position()), 3.49);
    }
    const std::vector<std::string> scattered = Listing();

    ClickOn("tool_erase");
    EXPECT_EQ(Listing(), scattered) << "a click on the interface paints nothing";
    DragMouse(Seen({-10, 0, -15}), Seen({15, 0, -15}));
    EXPECT_LT(Placed().size(), props.size() / 2);
    UndoManager::Undo(), Run(0.1);
    EXPECT_EQ(Listing(), scattered);
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_TRUE(Placed().empty());
}

TEST_F(PlacingTest, AMixIsChosenFromAListAndPickedByWeight) {
    ClickOn("tool_scatter"), ClickOn("option_mix");
    Run(0.3);
    ClickOn("Scrap cars");
    auto& brush = *Find::First<PropScatterBrush>();
    EXPECT_EQ(brush.brushKey, "cars");
    EXPECT_TRUE(brush.Enabled());

    const Ref crate = Assets::Load<SpawnableAssetMetadata>(kCrate);
    ScatterBrushPreset mix;
    mix.entries = {{crate, 0}, {{}, 9}, {crate, 1}, {crate, -4}, {crate, 3}};
    for (const auto& [share, index] : {std::pair{0.f, 2}, {0.25f, 2}, {0.26f, 4}, {1.f, 4}})
        EXPECT_EQ(mix.Pick(share), &mix.entries[index]);
    mix.entries.resize(2);
    EXPECT_EQ(mix.Pick(0.5f), nullptr);
}

}  // namespace
}  // namespace game
