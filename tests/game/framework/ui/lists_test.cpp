#include "engine/types/type.h"
#include "game/framework/ui/lists/snap_effects.h"
#include "game/framework/ui/lists/virtual_selectables.h"
#include "game/framework/ui/lists/virtualized_grid.h"
#include "tests/game/framework/ui/widget_stage.h"

using namespace engine;

namespace game {

class TestGrid final : public VirtualizedGridScroll<canvas::RectTransform> {
public:
    static void Describe(Type<TestGrid>& t) { t.Name("TestGrid").Base<VirtualizedGrid>(); }
};

class ListsTest : public WidgetStage {
protected:
    // A list of ten items of 100 units, three of which are visible.
    ScrollRectSnapTransition& Line(bool isAcross, SnapAnchor anchor) {
        auto& list = Make<ScrollRectSnapTransition>({}, isAcross ? Vec2{300, 100} : Vec2{100, 300});
        list.horizontal = isAcross, list.vertical = !isAcross, list.anchor = anchor;
        list.viewport = &list.Rectangle();
        list.content = &Area(isAcross ? Vec2{350, 0} : Vec2{0, -350}, isAcross ? Vec2{1000, 100} : Vec2{100, 1000}, &list);
        canvas::LineGroup& group =
            isAcross ? static_cast<canvas::LineGroup&>(list.content->GetObject().Add<canvas::HorizontalGroup>())
                     : list.content->GetObject().Add<canvas::VerticalGroup>();
        group.setsWidths = group.setsHeights = false;
        for (int i = 0; i < 10; i++) Area({}, {100, 100}, list.content.Get());
        Run(0.05);
        return list;
    }
    static Vec2 PlaceOf(const ScrollRectSnap& list) {  // the position of the selected item
        const Vec3 at = list.GetCurrentItem()->GetTransform().Position();
        const Vec2 off = Vec2{at.x, at.y} - Pixels({});
        return {std::round(off.x), std::round(off.y)};
    }
};

TEST_F(ListsTest, AnItemComesToRestAtTheAnchor) {
    using enum SnapAnchor;
    const std::tuple<bool, SnapAnchor, Vec2> cases[] = {{true, Left, {-100, 0}}, {true, Center, {}},
                                                        {true, Right, {100, 0}}, {false, Top, {0, 100}},
                                                        {false, Center, {}},     {false, Bottom, {0, -100}}};
    for (const auto& [isAcross, anchor, place] : cases) {
        ScrollRectSnap& list = Line(isAcross, anchor);
        const Counted focused(list.onItemFocus);
        for (const int index : {6, 3}) {
            list.MoveTo(index, false);
            Run(0.6);
            EXPECT_TRUE(list.IsFocused());
            EXPECT_EQ(list.SelectedIndex(), index);
            EXPECT_EQ(PlaceOf(list), place) << int(anchor);
        }
        EXPECT_EQ(focused.count, 2);
    }
}

TEST_F(ListsTest, ASlowDragEndsOnTheNearestAndAFlingGoesOn) {
    ScrollRectSnap& list = Line(true, SnapAnchor::Center);
    list.MoveTo(2, true);
    Hold({100, 0}, {-130, 0}, 23);
    Run(0.5);
    Point({-130, 0});
    Frame();
    EXPECT_FALSE(list.IsFocused());  // it moves there smoothly instead of jumping
    Run(1);
    EXPECT_EQ(std::pair(list.SelectedIndex(), PlaceOf(list)), std::pair(4, Vec2()));

    Hold({100, 0}, {-50, 0}, 12);
    Point({-50, 0});
    Run(3);
    EXPECT_GT(list.SelectedIndex(), 6);
    EXPECT_TRUE(list.IsFocused());
}

TEST_F(ListsTest, AClickChoosesWhatLiesUnderIt) {
    ScrollRectSnap& list = Line(false, SnapAnchor::Top);
    list.MoveTo(4, true);
    Click({0, -90});
    EXPECT_EQ(list.SelectedIndex(), 6);
}

TEST_F(ListsTest, KeysSkipHiddenItemsAndLeaveAtTheEnd) {
    ScrollRectSnap& list = Line(true, SnapAnchor::Center);
    auto& beside = Make<ButtonExtended>({400, 0});
    for (const int hidden : {7, 9}) list.GetItem(hidden)->GetObject().SetActive(false);
    list.MoveTo(6, true);
    list.Select();
    Press(Key::RightArrow);
    EXPECT_EQ(list.SelectedIndex(), 8);
    Press(Key::RightArrow);
    EXPECT_EQ(system_.Selected(), &beside.GetObject());

    Destroy(&list.GetItem(9)->GetObject()), Destroy(&list.GetItem(8)->GetObject());
    Run(0.1);
    EXPECT_EQ(list.SelectedIndex(), 6);
}

TEST_F(ListsTest, EffectsFadeWithTheDistanceAndAMirrorMayGo) {
    ScrollRectSnapTransition& list = Line(true, SnapAnchor::Center);
    list.transitionFalloff = 2;
    for (int i = 0; i < 10; i++)
        ItemBarTransition::Create(list.GetItem(i)->GetTransform(), Area({}, {}, list.GetItem(i)).GetTransform());
    list.ForceUpdate();
    auto& mirror = Area({}, {}).GetObject();
    mirror.SetActive(false);
    mirror.Add<ScrollRectMirror>().source = &list;
    mirror.SetActive(true);
    Destroy(&mirror);
    Frame();
    list.MoveTo(4, true);
    Frame();
    for (const auto& [index, scale] : {std::pair(4, 1.5f), {5, 1.25f}, {2, 1.f}})
        EXPECT_NEAR(list.GetItem(index)->GetTransform().Children()[0]->LocalScale().x, scale, 0.001);
}

TEST_F(ListsTest, ARingSkipsLockedMembersAndATableWideOnes) {
    VirtualSelectableGroup::Buttons keys;
    for (int i = 0; i < 7; i++) {
        keys.push_back(&Make<canvas::Button>({float(i) * 100, 0}));
        keys.back()->navigation.mode = canvas::Navigation::None;
    }
    const auto walk = [&](VirtualSelectableGroup& group, std::initializer_list<Key> moves) {
        group.navigation.mode = canvas::Navigation::None;
        group.Select();
        std::string passed;
        for (const Key key : moves) {
            Press(key);
            passed += std::to_string(std::ranges::find(keys, Ref(group.Current())) - keys.begin());
        }
        return passed;
    };
    using enum Key;
    auto& grid = Make<VirtualSelectableGrid>();
    grid.preferClosest = false;
    grid.SetMembers({keys[0], keys[1], keys[2], keys[3], keys[4], keys[5], keys[5], keys[6]}, keys[5].Get(), 4);
    EXPECT_EQ(walk(grid, {RightArrow, RightArrow, LeftArrow, UpArrow, UpArrow}), "66522");

    auto& ring = Make<VirtualSelectableGroup>();
    ring.SetMembers({keys[0], keys[1], keys[2]}, keys[0].Get());
    keys[1]->interactable = false;
    const Counted clicks(keys[2]->clicked);
    EXPECT_EQ(walk(ring, {RightArrow, RightArrow, LeftArrow, Enter}), "2022");
    EXPECT_EQ(clicks.count, 1);
    EXPECT_THROW(ring.SetDefaultButton(keys[6].Get()), ArgumentError);
}

TEST_F(ListsTest, ALongGridBindsOnlyWhatComesIntoView) {
    auto& scroll = Make<canvas::ScrollView>({}, {300, 400});
    scroll.content = &Area({0, 200}, {300, 0}, &scroll);
    scroll.content->SetPivot({0.5f, 1});
    scroll.content->SetAnchors({0.5f, 1}, {0.5f, 1});
    scroll.content->SetAnchored({});
    auto& grid = scroll.content->GetObject().Add<TestGrid>();
    grid.prefetchRows = 2;
    const Counted nearEnd(grid.approachingEnd);
    std::vector<int> bound;
    grid.Configure(scroll, Area({}, {}));
    grid.SetData(300,
                 [&](canvas::RectTransform& view, int item) { view.SetName(std::to_string(item)), bound.push_back(item); });
    const auto scrollTo = [&](float y) {
        bound.clear();
        scroll.content->SetAnchored({0, y});
        Run(0.05);
    };
    scrollTo(1000);
    scrollTo(1100);
    EXPECT_EQ(bound, (std::vector{51, 52, 53}));
    scrollTo(1000);
    EXPECT_EQ(bound, (std::vector{24, 25, 26}));
    EXPECT_EQ(grid.GetTransform().Children().size(), 27u);
    const Vec3 topLeft = grid.GetTransform().Find("30")->Position();
    EXPECT_EQ((Vec2{topLeft.x, topLeft.y}), Pixels({-100, 150}));
    EXPECT_EQ(nearEnd.count, 0);
    scrollTo(9600);
    EXPECT_GT(nearEnd.count, 0);
    EXPECT_EQ(bound.back(), 299);
}

}  // namespace game
