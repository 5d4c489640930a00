#include "game/screens/menus/confirm_dialog.h"

#include "engine/render/light.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/shell/generator.h"
#include "tests/game/ui/front_end_fixture.h"

using namespace engine;

namespace game {

class ConfirmDialogTest : public FrontEndTest {
protected:
    ConfirmDialogTest() { Click("OK"); }  // closes the welcome message

    std::vector<int> heard_;
};

TEST_F(ConfirmDialogTest, EveryHandGivesEveryKindOfListenerItsAnswer) {
    const auto ask = [this](bool multi) {
        UIConfirm& dialog =
            Generator::UI::Confirm([this](bool yes) { heard_.push_back(yes); }, "Sell", "Really?", "Do", "Leave");
        if (multi) dialog.SetMultiEventDelegate([this](int answer) { heard_.push_back(answer); });
    };
    for (const bool multi : {false, true}) {
        ask(multi), Click("Do");
        ask(multi), Click("Leave");
        ask(multi), Pad("PadA");
        ask(multi), Pad("PadB");
    }
    EXPECT_EQ(heard_, (std::vector{1, 0, 1, 0, 2, 0, 2, 0}));
}

TEST_F(ConfirmDialogTest, EachNewArenaIsAnnouncedAndFollowedUp) {
    const Light* const sun = Lighting::Sun();
    const Colour fog = Lighting::Haze().colour;
    Generator::UI::Confirm([] {}, "Level Locked", "Win the one before", "OK");
    Sees("Win the one before");
    Pad("PadA");
    for (const int level : {2, 3, 99}) UIConfirm::LevelUnlocked(level, [this, level] { heard_.push_back(level); });
    Sees("Level 2 Unlocked!");
    Do("expect no text", {"Win the one before"});
    const auto picture = UXMLDialog::TopModal()->Root()->Find("picture");
    EXPECT_TRUE(picture && !picture->Has("hidden"));
    Pad("PadA");
    Sees("Level 3 Unlocked!");
    Pad("PadB");
    EXPECT_EQ(heard_, (std::vector{99, 2, 3}));
    EXPECT_EQ(Scenes::All().size(), 1);
    EXPECT_EQ(Lighting::Sun(), sun);
    EXPECT_EQ(Lighting::Haze().colour, fog);
}

}  // namespace game
