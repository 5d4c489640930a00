#include "engine/assets/preferences.h"
#include "engine/render/texture.h"
#include "game/framework/ui/debug/tweakers.h"
#include "game/framework/ui/widgets/colour_pickers.h"
#include "game/framework/ui/widgets/growing_buttons.h"
#include "game/framework/ui/widgets/layouts.h"
#include "game/framework/ui/widgets/number_displays.h"
#include "game/framework/ui/widgets/option_rows.h"
#include "game/framework/ui/widgets/toggle_buttons.h"
#include "game/framework/ui/widgets/touch_widgets.h"
#include "tests/game/framework/ui/widget_stage.h"

using namespace engine;

namespace game {

class WidgetsTest : public WidgetStage {};

TEST_F(WidgetsTest, AHeldButtonClicksFasterAndFasterButNotWhenItIsLetGo) {
    auto& button = Make<ButtonExtended>();
    button.repeatable = true;
    Counted clicks(button.clicked);
    Point({}, true);
    Run(0.3);
    EXPECT_EQ(clicks.count, 1);
    Run(1.3);
    clicks.count = 0;
    Run(1);
    EXPECT_NEAR(clicks.count, 10, 1);
    clicks.count = 0;
    Point({});
    Run(0.5);
    EXPECT_EQ(clicks.count, 0);
}

TEST_F(WidgetsTest, AGrowingButtonEndsAtItsOwnSize) {
    auto& button = Make<ButtonSelectGrow>();
    button.scaleFactor = 1.2f;
    for (const auto& [at, isDown, scale] :
         {std::tuple(Vec2(), false, 1.2f), {Vec2(), true, 1.1f}, {Vec2{300, 0}, false, 1.f}}) {
        Point(at, isDown);
        Run(0.4);
        EXPECT_FLOAT_EQ(button.GetTransform().LocalScale().x, scale);
    }
    Point({});
    Run(0.1);
    for (const bool active : {false, true}) button.GetObject().SetActive(active);
    Point({300, 0});
    Run(0.4);
    EXPECT_FLOAT_EQ(button.GetTransform().LocalScale().x, 1);
}

TEST_F(WidgetsTest, ASwipeClicksEachButtonItReachesOnce) {
    const Counted first(Make<ButtonSwipe>().clicked), second(Make<ButtonSwipe>({110, 0}).clicked),
        third(Make<ButtonSwipe>({220, 0}).clicked);
    Hold({}, {220, 0});
    Point({220, 0});
    EXPECT_EQ(std::tuple(first.count, second.count, third.count), std::tuple(0, 1, 1));
    Point({}, true);  // straight down on it
    Point({});
    EXPECT_EQ(first.count, 1);
}

TEST_F(WidgetsTest, InAGroupOneIsOnAndStaysOn) {
    auto& group = screen_.GetObject().Add<ButtonToggleGroup>();
    auto &first = Make<ButtonToggle>(), &second = Make<ButtonToggle>({200, 0}), &doomed = Make<ButtonToggle>({-200, 0});
    for (ButtonToggle* toggle : {&first, &second, &doomed}) toggle->SetToggleGroup(&group);
    Destroy(&doomed.GetObject());
    for (const float x : {0, 200, 200}) Click({x, 0});
    EXPECT_TRUE(!first.Selected() && first.interactable && second.Selected());
    group.allowToggleOff = true;
    for (int twice = 0; twice < 2; twice++) Click({});
    EXPECT_TRUE(!first.Selected() && !second.Selected());
    EXPECT_THROW(group.NotifyToggleOn(Make<ButtonToggle>()), ArgumentError);
}

TEST_F(WidgetsTest, ADraggedButtonStaysOnTheScreenAndDoesNotClick) {
    auto& button = Make<ButtonDraggable>();
    const Counted clicks(button.clicked);
    const Vec2 edge{float(Screen::Width()) / 2 - 2, 0};
    Hold({-40, 0}, edge);
    Point(edge);
    EXPECT_NEAR(button.Rectangle().Corners()[2].x, Screen::Width(), 0.01);
    EXPECT_EQ(clicks.count, 0);
}

TEST_F(WidgetsTest, AListRowBeginsWithinItsItemsAndItsOwnerHasTheLastWord) {
    Preferences::Set("OptionsSelectedKey", 7);
    auto &alone = Part<OptionsMenuRowList>("options/List"), &owned = Part<OptionsMenuRowList>("options/List");
    alone.listItems = owned.listItems = {{"Low", 10}, {"Medium", 20}, {"High", 30}};
    owned.SetValue(20, false);
    Frame();
    EXPECT_EQ(alone.listText->text, "High");
    EXPECT_EQ(owned.listText->text, "Medium");

    const Heard<int> heard(owned.onValueChanged);
    owned.Select();
    for (const Key key : {Key::RightArrow, Key::RightArrow, Key::LeftArrow}) Press(key);
    EXPECT_EQ(heard, (std::vector{30, 10, 30}));
    EXPECT_EQ(Preferences::Int("OptionsSelectedKey"), 2);
}

TEST_F(WidgetsTest, TheReturnThatOpensAFieldDoesNotCloseIt) {
    auto& field = *Part<ColorPickerGroup>("ColourPicker").Get<HexadecimalInputRGBA>(Where::Below);
    const Counted submitted(field.submitted), pressed(field.onSubmitText);
    field.Select();
    field.Deactivate();
    Press(Key::Enter);
    EXPECT_TRUE(field.Editing());
    keyboard_->Queue({Key::Enter});
    Run(0.1);
    EXPECT_EQ(std::pair(pressed.count, submitted.count), std::pair(1, 0));
    keyboard_->Queue({});
    Frame();
    EXPECT_EQ(submitted.count, 1);
    EXPECT_FALSE(field.Editing());
}

TEST_F(WidgetsTest, PickersKeepEachOtherOnOneColourWithoutEcho) {
    auto& group = Part<ColorPickerGroup>("ColourPicker");
    auto& hex = *group.Get<HexadecimalInputRGBA>(Where::Below);
    const Counted changes(group.onColorChanged);
    group.SetAllowAlphaChannel(true);
    group.SetColor({1, 0.5f, 0, 0.5f});
    EXPECT_EQ(hex.Text(), "FF800080");
    Frame();
    Click({-210 - 170, 0});  // on the colour ring, opposite to red
    EXPECT_EQ(hex.Text(), "00FFFF80");
    EXPECT_EQ(changes.count, 1);
    Hold({-210, 0}, {-600, 300});  // drags out of the square
    EXPECT_EQ(hex.Text(), "FFFFFF80");

    hex.Select();
    hex.Set("12");
    system_.Select(nullptr);
    EXPECT_EQ(hex.Text(), "FFFFFF80");
}

TEST_F(WidgetsTest, APictureGivesItsLastPixelAtItsEdge) {
    auto& lookup = Make<TextureColorLookup>();
    lookup.reference = &Texture::Create("Palette", 2, 1);
    lookup.reference->Edit().bytes[4] = {};
    EXPECT_EQ(lookup.GetColorAtPosition(1, 1).Hex(), "00FFFF");
    EXPECT_EQ(lookup.GetColorAtPosition(0.49f, 0).Hex(), "FFFFFF");
}

TEST_F(WidgetsTest, ATweakerTakesOnlyNumbers) {
    auto& row = Make<TweakerUIControl>();
    row.text = &Area({}, {}).GetObject().Add<canvas::Label>();
    row.slider = &Make<canvas::Slider>();
    row.input = &Part<canvas::InputField>("InputField");
    std::vector<float> heard;
    row.Initialize("Grip", 1, 0, 4, [&](float value) { heard.push_back(value); });
    for (const char* typed : {"2.5", "much", "nan", "9"}) row.input->ended.Raise(typed);
    EXPECT_EQ(heard, (std::vector{2.5f, 4.f}));
    EXPECT_EQ(row.input->Text(), "4");
}

static std::string Read(const UVDisplay& display) {
    std::string text;
    for (const auto& glyph : display.Glyphs())
        if (glyph->Enabled()) text += "0123456789:.+-,"[glyph->Offset()];
    return text;
}

TEST_F(WidgetsTest, ScoresAreCutOffAndFitTheirRectangle) {
    using enum UVScoreDisplay::FractionPrecision;
    auto& display = Make<UVScoreDisplay>({}, {300, 60});
    EXPECT_EQ(Read(display), "0");
    display.displaySign = UVDisplay::SignDisplay::All;
    const std::tuple<float, UVScoreDisplay::FractionPrecision, std::string> cases[] = {
        {999, None, "+999"},     {1000, None, "+1,000"},      {-1234.56f, Hundredths, "-1,234.56"},
        {0.99f, Tenths, "+0.9"}, {0.7f, Hundredths, "+0.70"}, {5e12f, None, "+2,147,483,647"}};
    for (const auto& [score, precision, text] : cases) {
        display.fractionPrecision = precision;
        display.SetScore(score);
        EXPECT_EQ(Read(display), text);
        EXPECT_GT(display.FirstDigitTransform().Anchored().x, -150);
        EXPECT_LT(display.LastDigitTransform().Anchored().x, 150);
    }
}

TEST_F(WidgetsTest, TimesHaveTheirLimits) {
    auto& timer = Make<UVTimer>({}, {300, 60});
    timer.SetMilliSeconds(-83'456);
    EXPECT_EQ(Read(timer), "-01:23:456");
    timer.SetMilliSeconds(5'999'999);
    EXPECT_THROW(timer.SetSeconds(6000), InvalidOperation);
    EXPECT_EQ(Read(timer), "+99:59:999");
    timer.millisecondPrecision = UVTimer::MillisecondPrecision::One;
    timer.SetShowMinutes(false);
    EXPECT_EQ(Read(timer), "+99:9");
}

TEST_F(WidgetsTest, LayoutsShareTheirRoomEvenly) {
    auto& line = Make<HorizontalDistributedLayoutGroup>({}, {1000, 100});
    auto& ring = Make<RadialMenuLayout>();
    ring.radius = 100, ring.angleRange = 360;
    const canvas::RectTransform *last = nullptr, *fourth = nullptr;
    for (int i = 0; i < 3; i++) last = &Area({}, {200, 50}, &line);
    for (int i = 0; i < 4; i++) fourth = &Area({}, {10, 10}, &ring);
    auto& sizer = Make<DynamicGridLayoutSizer>({}, {1000, 600});
    sizer.targetSize = 300;
    sizer.Get<canvas::GridGroup>()->spacing = {20, 20};
    int runs = 0;
    CanvasUtility::ExecuteOnWillRenderCanvas([&] {
        runs++;
        EXPECT_EQ(last->Corners()[2].x, Pixels({400, 0}).x);
    });
    Run(0.05);
    EXPECT_EQ(runs, 1);
    EXPECT_LT(Distance(fourth->Anchored(), {70.71f, -70.71f}), 0.01);
    EXPECT_EQ(sizer.Get<canvas::GridGroup>()->cell.x, 320);
}

TEST_F(WidgetsTest, AnItemFollowsTheSizeOfItsPanel) {
    auto& panel = Make<ItemDisplayPanel>({50, 0}, {200, 100});
    SceneObject& item = SceneObject::Create("Trophy");
    panel.SetDisplayItem(&item);
    panel.SetInnerPadding(0.8f);
    EXPECT_FLOAT_EQ(item.GetTransform().LocalScale().x, 80);
    panel.Rectangle().SetSizeDelta({50, 100});
    EXPECT_FLOAT_EQ(item.GetTransform().LocalScale().x, 40);
    EXPECT_EQ(item.GetTransform().Position(), panel.GetTransform().Position());
}

}  // namespace game
