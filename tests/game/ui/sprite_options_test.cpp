#include "engine/scene/transform.h"
#include "engine/ui/canvas/controls.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/controls.h"
#include "game/modes/career/game_mode_practice.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/screens/collection/buying_cards.h"
#include "game/screens/menus/older_menus.h"
#include "game/screens/settings/sprite/info.h"
#include "game/screens/settings/sprite/options.h"
#include "game/screens/settings/sprite/screenshot.h"
#include "tests/game/levels/career_fixture.h"

using namespace engine;

namespace game {

class SpriteOptionsTest : public CareerModeTest {
protected:
    static void Tap(std::initializer_list<const char*> buttons) {
        for (const char* path : buttons) {
            const Transform* const button = Find::First<ButtonMenu>()->GetTransform().Find(path);
            ASSERT_TRUE(button && button->GetObject().ActiveInHierarchy()) << path;
            button->Get<sprite::Control>()->input({sprite::Gesture::Tap, {}});
            Run(0.05);
        }
    }
};

TEST_F(SpriteOptionsTest, ChangeWhatWasChosenAndNothingElse) {
    Enter<GameModeGarage>();
    UIOptions::Create();
    Tap({"sound", "back", "language", "languages/en"});
    Tap({"controls", "controls/off", "controls/changeType", "select/dual", "controls/back"});
    EXPECT_EQ(UIControls::Retrieve().throttleMode, InputMode::Joystick);
    EXPECT_FALSE(Vibration::vibration);

    Quality::SetShadow(ShadowQuality::Medium);
    Tap({"performance", "shadow/previous", "cancel"});
    EXPECT_EQ(Quality::Shadow(), ShadowQuality::Medium);
    UIPerformance::Create();
    Tap({"shadow/next", "shadow/next", "apply"});
    EXPECT_EQ(Quality::Shadow(), ShadowQuality::High);
    EXPECT_EQ(Quality::ResolutionValue(), 1);
}

TEST_F(SpriteOptionsTest, CreditsRollUntilTheyBeginAnew) {
    Enter<GameModeGarage>();
    const Ref<UIInfo_Old> menu = &UIInfo_Old::Create();
    const Transform& credits = *menu->GetTransform().Find("credits");
    EXPECT_NE(credits.Get<sprite::Label>()->Text().find("The Gravelmaw team"), std::string::npos);
    const float begins = credits.LocalPosition().y;
    float highest = begins;
    for (int i = 0; i < 60 && credits.LocalPosition().y >= highest; i++) highest = credits.LocalPosition().y, Run(1);
    EXPECT_GT(highest, begins + 1.8f + credits.Get<sprite::Label>()->Size().y) << "they have left the screen";
    EXPECT_LT(credits.LocalPosition().y, begins + 1);
    Tap({"back"});
    EXPECT_FALSE(menu);

    int closed = 0;
    const Ref<UIInfoPanel> message = &UIInfoPanel::Create("Saved", [&] { closed++; });
    Run(1);
    EXPECT_NEAR(message->panel->GetTransform().LocalScale().x, 1, 0.01);
    message->closeButton->clicked.Raise();
    Frame();
    EXPECT_TRUE(closed == 1 && !message);
}

// No template has these menus, so they are put together here.
TEST_F(SpriteOptionsTest, OlderCardsAndMenusWork) {
    Enter<GameModeGarage>();
    const auto child = [](SceneObject& of, const char* name) -> SceneObject& {
        return SceneObject::Create(name, &of.GetTransform());
    };
    SceneObject& card = SceneObject::Create("card");
    card.SetActive(false);
    auto& buy = card.Add<UIBuy>();
    buy.cost = &child(card, "cost").Add<sprite::Label>();
    buy.costName = &child(card, "name").Add<sprite::Label>();
    buy.buy = &child(card, "buy").Add<sprite::Control>();
    int bought = 0;
    buy.onBuy.Add([&] { bought++; }).Forget();
    card.SetActive(true);
    Run(0.1);
    buy.SetCost(12500);
    EXPECT_EQ(buy.cost->Text(), "$12,500");
    buy.buy->input({sprite::Gesture::Press, {}});
    buy.buy->input({sprite::Gesture::Tap, {}});
    EXPECT_EQ(bought, 1);

    SceneObject& start = SceneObject::Create("start");
    start.SetActive(false);
    auto& loading = start.Add<MenuLoading>();
    loading.vyrgames = &child(start, "first");
    loading.screenAustralia = &child(start, "second");
    start.SetActive(true);
    const Task<> shown = loading.Load();
    Run(1);
    EXPECT_TRUE(loading.vyrgames->ActiveInHierarchy() && !loading.screenAustralia->ActiveInHierarchy());
    Run(1);
    EXPECT_TRUE(!loading.vyrgames->ActiveInHierarchy() && loading.screenAustralia->ActiveInHierarchy());
    Run(1.5);
    EXPECT_TRUE(shown.Done());

    SceneObject& ladder = child(SceneObject::Create("championship"), "ladder");
    auto& back = child(ladder, "championship_back").Add<sprite::Label>();
    ladder.GetTransform().Parent()->GetObject().Add<MenuChampionship>();
    Run(0.1);
    EXPECT_EQ(back.Text(), "BACK");
}

TEST_F(SpriteOptionsTest, AfterAPhotoTheRunGoesOnWithItsCamera) {
    Enter<GameModePractice>(1, true, false);
    Run(8);  // until the game has started
    const CameraBase* const before = Generator::Cameras::CurrentCamera();
    int done = 0;
    UIScreenshot::Create([&] { done++; },
                         Generator::Cameras::CreateRotate("Auto Rotate", Truck(), Truck().GetTransform(), false));
    EXPECT_TRUE(GameModeMachine::IsPaused() && Generator::Cameras::CurrentCamera() != before);
    Tap({"back"});
    UIScreenshot::Close();
    EXPECT_TRUE(!GameModeMachine::IsPaused() && done == 1);
    EXPECT_EQ(Generator::Cameras::CurrentCamera(), before);
}

}  // namespace game
