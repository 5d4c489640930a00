#include "engine/input/input.h"
#include "game/framework/ui/debug/debug_tools.h"
#include "game/framework/ui/input/actionable.h"
#include "game/framework/ui/input/binding_sources.h"
#include "game/framework/ui/input/pointers.h"
#include "game/framework/ui/widgets/bubble_select.h"
#include "game/framework/ui/widgets/touch_widgets.h"
#include "tests/game/framework/ui/widget_stage.h"

using namespace engine;

namespace game {

class UiInputTest : public WidgetStage {};

TEST_F(UiInputTest, AHeldKeyMovesAtOnceThenAfterHalfASecondThenTenTimesASecond) {
    auto& slider = Make<canvas::Slider>();
    slider.Select();
    const Counted moves(slider.changed);
    keyboard_->Queue({Key::RightArrow});
    Run(0.45);
    EXPECT_EQ(moves.count, 1);
    Run(0.35);
    EXPECT_EQ(moves.count, 4);
}

TEST_F(UiInputTest, KeysFindTheSelectionAgainAfterAClickBeside) {
    Make<ButtonExtended>({0, 100});
    auto& second = Make<ButtonExtended>();
    Click({});
    Click({300, 0});
    EXPECT_FALSE(system_.Selected());
    Press(Key::DownArrow);
    EXPECT_EQ(system_.Selected(), &second.GetObject());
}

TEST_F(UiInputTest, TwoFingersThatLiftTogetherClickOnce) {
    const Counted clicks(Make<ButtonExtended>().clicked);
    const auto glass = Touchscreen::Add("TestGlass");
    for (const TouchPhase phase : {TouchPhase::Began, TouchPhase::Ended}) {
        for (const int id : {1, 2}) glass->Queue({.id = id, .position = Pixels({}), .phase = phase});
        Run(0.05);
    }
    EXPECT_EQ(clicks.count, 1);
}

TEST_F(UiInputTest, MovesPreferTheLaneAndSkipWhatIsLockedOrHidden) {
    auto& source = Make<ButtonExtended>();
    Make<ButtonExtended>({150, 120});
    auto& inLane = Make<ButtonExtended>({400, 30});
    Make<ButtonExtended>({200, 0}).interactable = false;
    auto& hidden = Area({}, {}).GetObject().Add<canvas::Canvas>();
    hidden.SetEnabled(false);
    Make<ButtonExtended>({120, 0}, {100, 40}, &hidden);
    EXPECT_EQ(source.Find(canvas::Direction::Right), &inLane);
    EXPECT_EQ(source.Find(canvas::Direction::Left), nullptr);
    source.navigation.mode = canvas::Navigation::Vertical;
    EXPECT_EQ(source.Find(canvas::Direction::Right), nullptr);
}

TEST_F(UiInputTest, APadFollowsTheFingerWithoutDrawingAnything) {
    screen_.GetObject().Add<RectAreaRaycaster>();
    auto& pad = Area({}, {200, 80}).GetObject().Add<ButtonDPad>();
    const Heard<Vec2> heard(pad.onValueChanged);
    for (const float x : {-50, -50, 80, 300}) Point({x, 0});
    EXPECT_EQ(heard, (std::vector<Vec2>{{-0.5f, 0}, {0.8f, 0}, {}}));
}

TEST_F(UiInputTest, OfSmallTargetsTheNearestTakesTheClick) {
    auto& dots = Make<BubbleSelectCollider2D>({}, {300, 200});
    dots.width = dots.height = 20, dots.colliderPaddingHorizontal = dots.colliderPaddingVertical = 40;
    dots.align = ui::Align::Centre | ui::Align::Middle;
    dots.SetBubbleCount(3);
    dots.UpdateStyling();
    const Heard<int> clicked(dots.onBubbleClicked);
    Frame();
    // The selected element ignores clicks, and the last click is too far away.
    for (const Vec2 at : {Vec2{12, 35}, {8, 35}, {8, 35}, {-20, 90}}) Click(at);
    EXPECT_EQ(clicked, (std::vector{2, 1}));
}

TEST_F(UiInputTest, APressCountsBesideTheInterfaceAsItsModeSays) {
    using enum VoidSpacePointerBindingSource::QueryMode;
    Make<ButtonExtended>();
    const Vec2 on, off{300, 0};
    const std::tuple<VoidSpacePointerBindingSource::QueryMode, Vec2, Vec2, bool> cases[] = {
        {OnDown, on, off, false}, {OnDown, off, on, true}, {PerFrame, on, off, true}, {PerFrame, off, on, false},
        {Both, on, off, false},   {Both, off, on, false},  {Both, off, off, true}};
    for (const auto& [mode, from, to, counts] : cases) {
        ActionSet actions;
        const Action& action = actions.Add("orbit").Bind(std::make_unique<MultiButtonBindingSource>(
            std::make_unique<VoidSpaceMouseButtonBindingSource>(MouseControl::LeftButton, mode),
            Inverse(std::make_unique<KeySource>(Key::LeftAlt))));
        Hold(from, to, 3);
        EXPECT_EQ(action.Held(), counts) << int(mode) << " from " << from.x;
    }
    EXPECT_THROW(VoidSpaceMouseButtonBindingSource(MouseControl::PositiveX, Both), ArgumentError);
}

TEST_F(UiInputTest, AClaimEndsWithItsToken) {
    using namespace InputConsumption;
    canvas::PointerEvent event;
    event.pointer = -2;
    const auto right = PointerDescription::FromPointerEvent(&event);
    EXPECT_EQ(right.ToString(), "PointerDescription { PointerId=1 | Type=mouse }");
    PointerToken late;
    {
        PointerToken first;
        EXPECT_TRUE(TryConsumeInputForPointer(right, first));
        EXPECT_FALSE(TryConsumeInputForPointer(right, late));
        late.UnlockInput();
        EXPECT_TRUE(IsInputBeingConsumed(right));
    }
    EXPECT_TRUE(TryConsumeInputForPointer(right, late));
    EXPECT_FALSE(TryConsumeInputForPointer(PointerDescription::GetTouchPointerDescription(300), late));

    Make<ButtonExtended>();
    Point({});
    EXPECT_TRUE(InputUtility::IsPointerOverUI(right));
}

TEST_F(UiInputTest, APromptShowsBesideWhatIsSelected) {
    auto &button = Make<ButtonExtended>(), &other = Make<ButtonExtended>({0, 100});
    auto& prompt = button.GetObject().Add<Actionable>();
    prompt.selection = &button;
    prompt.hasIcon = prompt.onlyShowOnObjectSelect = true;
    prompt.anchor = RectTransformAnchor::Right;
    for (int twice = 0; twice < 2; twice++) prompt.CreateIcon(true);
    ASSERT_EQ(button.GetTransform().Children().size(), 1u);
    EXPECT_EQ(button.GetTransform().Children()[0]->Get<canvas::RectTransform>()->Corners()[0].x, Pixels({50, 0}).x);
    prompt.ShowIcon(true);
    for (ButtonExtended* selected : {&button, &other, &button}) {
        selected->Select();
        Frame();
        EXPECT_EQ(prompt.IsValidCurrentActionable(), selected == &button);
    }
}

TEST_F(UiInputTest, AStickCanPlayTheMouse) {
    const Counted clicks(Make<ButtonExtended>({float(Screen::Width()) * 0.3f, 0}).clicked);
    DebugAnalogCursor::Create();
    const auto pad = Pad::Add("TestPad");
    pad->Queue({.axes = {1}});
    Run(0.5);
    for (const List<Key>& down : {List<Key>{Key::PadB}, List<Key>()}) {
        pad->Queue({.buttons = down});
        Run(0.05);
    }
    EXPECT_EQ(clicks.count, 1);
}

}  // namespace game
