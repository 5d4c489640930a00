#include <thread>

#include "engine/types/type.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu.h"
#include "game/framework/ui/screens/small_screens.h"
#include "tests/game/framework/ui/widget_stage.h"

using namespace engine;

namespace game {

class LabelledScreen final : public UI {
public:
    using UI::LocalizeOnMainThread;
    static void Describe(Type<LabelledScreen>& t) { t.Name("LabelledScreen").Base<UI>(); }
};

class ScreensTest : public WidgetStage {};

TEST_F(ScreensTest, AHiddenScreenTakesNoPointersAtOnceButNeverBlinks) {
    UI& cover = *UI::Create<FullscreenSpinnerUI>("UI/FullscreenSpinner");
    Frame();
    cover.SetActive(false);
    EXPECT_FALSE(ui::EventSystem::IsOverAny(Pixels({})));
    EXPECT_TRUE(cover.IsActive());
    cover.SetActive(true);
    Frame();
    EXPECT_TRUE(cover.IsActive() && ui::EventSystem::IsOverAny(Pixels({})));
    std::thread([&] { cover.SetActive(false); }).join();
    Frame();
    EXPECT_FALSE(cover.IsActive());
}

TEST_F(ScreensTest, AScreenAndItsOwnerGoInEitherOrder) {
    {
        const FullscreenSpinnerMenu brief;
    }
    Frame();
    EXPECT_FALSE(UI::TryGet<FullscreenSpinnerUI>());

    FullscreenSpinnerMenu owner;
    UI::TryGet<FullscreenSpinnerUI>()->Destroy();
    Frame();
    EXPECT_FALSE(owner);
    owner.Destroy();
}

TEST_F(ScreensTest, LabelsFollowTheLanguageAfterAnotherScreenHasGone) {
    auto &gone = Make<LabelledScreen>(), &stays = Make<LabelledScreen>();
    auto& label = Area({}, {}).GetObject().Add<canvas::Label>();
    gone.LocalizeOnMainThread(&Area({}, {}).GetObject().Add<canvas::Label>(), LanguageKey("menu_no"));
    stays.LocalizeOnMainThread(&label, LanguageKey::None, LanguageKey("menu_yes"));
    EXPECT_EQ(label.text, "Yes");
    gone.Destroy();
    Frame();
    Language::SetLanguage(LanguageId::Arabic);
    EXPECT_TRUE(label.style.fromRight);
    Language::SetLanguage(LanguageId::English);
}

TEST_F(ScreensTest, OneBackPressHidesOneMenu) {
    std::vector<Menu*> menus;
    for (const float depth : {2, 5}) {
        Menu& menu = *menus.emplace_back(&SceneObject::Create("Menu").Add<Menu>());
        menu.GetTransform().SetPosition({0, 0, depth});
        menu.escapable = true;
        menu.SetVisibility(true);
    }
    Press(Key::Escape);
    EXPECT_TRUE(!menus[0]->Visibility() && menus[1]->Visibility());
}

}  // namespace game
