#include "engine/ui/doc/scroll_view.h"
#include "game/screens/settings/info_menu.h"
#include "game/screens/settings/licenses_dialog.h"
#include "game/screens/settings/option_menu.h"
#include "game/screens/settings/privacy.h"
#include "tests/game/ui/front_end_fixture.h"

using namespace engine;

namespace game {

class InfoTest : public FrontEndTest {
protected:
    InfoTest() { Click("OK"); }  // closes the welcome message
};

TEST_F(InfoTest, TheBackKeyLeavesOneScreenAtATime) {
    UIOptionMenu::Show({}, UIOptionMenu::All);
    for (const char* button : {"CREDITS", "VIEW CREDITS", "LICENCES", "tpl-previous"}) Click(button);
    const auto text = UXMLDialog::FindOpen<ThirdPartyLicensesDialog>()->Root()->Find<doc::ScrollView>();
    Pad("PadDown");
    EXPECT_GT(text->Offset().y, 0);
    Click("tpl-next");
    EXPECT_EQ(text->Offset().y, 0) << "each page is read from its top";
    Sees("SDL");
    Pad("PadB");
    EXPECT_EQ(UXMLDialog::TopModal(), UXMLDialog::FindOpen<UIInfo>());
    Pad("PadB");
    const auto* options = UXMLDialog::FindOpen<UIOptionMenu>();
    ASSERT_TRUE(options);
    EXPECT_EQ(UXMLDialog::TopModal(), options);
    EXPECT_FALSE(options->Root()->Has("makes-room"));
}

TEST_F(InfoTest, TheCreditsLeaveAtTheTopAndComeInFromBelow) {
    UIInfo& info = UIInfo::Create();
    Run(0.1);
    const auto credits = info.Root()->Find("credits");
    const float start = credits->World().y;
    const Rect last = credits->Children().back()->Layout();
    EXPECT_NEAR(credits->Layout().height, last.y + last.height, 2) << "the screen does not squeeze them";
    Run(1);
    EXPECT_NEAR(credits->World().y, start - 100, 5);
    info.scrollSpeed = 1000;
    Run(1.2f * credits->Layout().height / 1000);
    EXPECT_GT(credits->World().y, start + 500);
    info.scrollSpeed = 0;
    EXPECT_EQ(&UIInfo::Create(), &info);
    Run(0.1);
    EXPECT_NEAR(credits->World().y, start, 15);
}

TEST_F(InfoTest, OnlyPagesWithAnAddressAreOffered) {
    Config::Get<PrivacyConfig>().privacyUrl = "https://example.org/privacy";
    const UIInfo& info = UIInfo::Create();
    Run(0.1);
    EXPECT_GT(info.Root()->Find("privacy")->World().height, 0);
    EXPECT_FALSE(info.Root()->Find("terms")->World().height > 0);
    Config::Get<PrivacyConfig>().privacyUrl.clear();
}

}  // namespace game
