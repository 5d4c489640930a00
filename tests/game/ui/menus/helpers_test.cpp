#include <set>

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/rect_transform.h"
#include "engine/ui/sprite/part.h"
#include "game/framework/util/rolling_average.h"
#include "game/framework/util/scoring.h"
#include "game/framework/util/time_texts.h"
#include "game/screens/menus/canvas_helpers.h"
#include "game/screens/menus/effects.h"
#include "game/screens/menus/fit_label.h"
#include "game/screens/menus/pills.h"
#include "game/screens/settings/info_menu.h"
#include "tests/engine/core/logged.h"
#include "tests/game/ui/front_end_fixture.h"

using namespace engine;

namespace game {

// ---- Plain values

TEST(MenuValues, EveryLeaderboardHasAnIdOfItsOwnAndOthersHaveNone) {
    std::set<std::string> ids{Scoring::GetKey("OWN5"), Scoring::GetKey("TOTAL_DRAG")};
    for (int level = 1; level <= 40; level++)
        for (const char* event : {"DRAG_", "FREESTYLE_"}) ids.insert(Scoring::GetKey(event + std::to_string(level)));
    EXPECT_EQ(ids.size(), 82u);
    for (const std::string& id : ids) EXPECT_EQ(id.size(), 18u);
    Logged logged;
    EXPECT_EQ(Scoring::GetKey("DRAG_41") + Scoring::GetKey("drag_1"), "");
    EXPECT_TRUE(logged.messages.contains("Unable to locate Scoring.GetKey(DRAG_41)"));
}

TEST(MenuValues, RaceTimesShowMinutesOnlyFromTheFirstOn) {
    const std::pair<int, const char*> cases[] = {
        {0, "00.000"}, {59'999, "59.999"}, {60'000, "01:00.000"}, {61'234, "01:01.234"}, {3'600'005, "00:00.005"}};
    for (const auto& [time, text] : cases) EXPECT_EQ(TimeConverterUtility::MillisecondsToTimeFormat(time), text);
}

TEST(MenuValues, TheMedianCountsEmptySlotsAndForgetsTheOldest) {
    RollingAverage four(4), three(3);
    for (const float value : {1.f, 2.f}) four.AddValue(value);
    EXPECT_EQ(four.MedianValue(), 0.5f);
    for (const float value : {5.f, 1.f, 4.f}) three.AddValue(value);
    EXPECT_EQ(three.MedianValue(), 4);
    three.AddValue(2);
    EXPECT_EQ(three.MedianValue(), 2);
}

// ---- Elements of documents

class MenuElementTest : public FrontEndTest {
protected:
    template <class T> static doc::Ptr<T> OnScreen(float width) {
        const UIInfo& screen = UIInfo::Create();
        Run(0.1);
        const auto element = screen.Root()->Find("links")->AddNew<T>();
        element->Inline().Width(width);
        return element;
    }
};

TEST_F(MenuElementTest, PillsAnnounceOnlyAnotherKeyOrThatThereAreNone) {
    const auto row = std::make_shared<PlacementPillRow>();
    std::string heard;
    const Subscription listening = row->changed.Add([&](const std::string& key) { heard += key + ";"; });
    const PlacementPillRow::Option options[] = {{"hood", "Hood"}, {"door", "Door"}};
    row->SetOptions(options);
    row->SetOptions(options);
    const auto chips = row->FindAll<doc::Button>();
    ASSERT_EQ(chips.size(), 2u);
    chips[1]->clicked.Raise();
    chips[1]->clicked.Raise();
    EXPECT_FALSE(chips[0]->Has(PlacementPillRow::ChipActiveClass));
    EXPECT_TRUE(chips[1]->Has(PlacementPillRow::ChipActiveClass));
    row->SetOptions({});
    row->SetOptions({});
    EXPECT_EQ(heard, "hood;door;;;");
    EXPECT_TRUE(row->Has("hidden"));
}

TEST_F(MenuElementTest, PillsShrinkWithTheirContainerWithinLimits) {
    const auto container = OnScreen<ResponsivePillContainer>(360);
    const auto chip = container->AddNew<doc::Button>("Hood");
    chip->Class("pill-chip");
    Run(0.1);
    EXPECT_EQ(chip->Resolved().FontSize(), 13);
    EXPECT_EQ(chip->Resolved().PaddingLeft(), 11);
    container->Inline().Width(1000.f);
    Run(0.1);
    EXPECT_EQ(chip->Resolved().FontSize(), 23);
}

TEST_F(MenuElementTest, ALabelShrinksForALongTextAndGrowsBackForAShortOne) {
    const auto label = OnScreen<FitLabel>(100);
    const auto sizeFor = [&](std::string_view text) {
        label->Set(text);
        Run(0.2);
        return label->Resolved().FontSize();
    };
    const float full = sizeFor("Mud");
    EXPECT_FLOAT_EQ(sizeFor("Far more than there could ever be room for"), full * 0.55f);
    EXPECT_EQ(sizeFor("Mud"), full);
}

// ---- Components

class MenuComponentTest : public EngineTest {
protected:
    SceneObject& object_ = SceneObject::Create("thing");
    float Scale() const { return object_.GetTransform().LocalScale().x; }
};

TEST_F(MenuComponentTest, APulseDimsFirstAndRestsDimWhenDisabled) {
    const auto& sprite = object_.Add<ui::sprite::Part>();
    auto& pulse = object_.Add<FadePulse>();
    Run(0.7);
    EXPECT_NEAR(sprite.GetColour().a, 0.2f, 0.01f);
    Run(0.3);
    EXPECT_GT(sprite.GetColour().a, 0.7f);
    EXPECT_GT(Scale(), 2);
    pulse.SetEnabled(false);
    Run(1);
    EXPECT_FLOAT_EQ(sprite.GetColour().a, 0.2f);
    EXPECT_EQ(Scale(), 1);
}

TEST_F(MenuComponentTest, ALabelShowsForAMomentWhileItsObjectSprings) {
    auto& label = object_.Add<canvas::Label>();
    auto& fade = object_.Add<FadeInOut>();
    fade.tmpText = &label;
    object_.Add<ScaleInOut>();
    Frame();
    EXPECT_EQ(label.colour.a, 0);
    fade.FadeInThenOut();
    Run(2.3);
    EXPECT_EQ(label.colour.a, 1);
    EXPECT_FLOAT_EQ(Scale(), 1.1f);
    Run(2);
    EXPECT_EQ(label.colour.a, 0);
    Run(1);
    EXPECT_FLOAT_EQ(Scale(), 0.6f);
}

TEST_F(MenuComponentTest, SizesFollowTheTextAndEachOther) {
    auto& image = SceneObject::Create("behind").Add<canvas::Image>();
    auto& label = object_.Add<TMP_BackgroundText>();
    label.backgroundImage = &image;
    label.horizontalPadding = 5;
    label.style.size = 40;
    object_.Add<TextLimiter>().characterLimit = 2;
    auto& copy = SceneObject::Create("copy").Add<RectTransformCopySize>();
    copy.target = &image.Rectangle();

    label.text = "größ";
    label.Rectangle().SetSizeDelta({200, 30});
    Run(0.1);
    EXPECT_EQ(label.style.size, 20);
    EXPECT_EQ(copy.GetObject().Get<canvas::RectTransform>()->SizeDelta(), Vec2(210, 30));
}

}  // namespace game
