#include <map>

#include "engine/assets/preferences.h"
#include "engine/render/graphics.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/game_units.h"
#include "game/data/store/settings.h"
#include "game/driving/hud/controls.h"
#include "game/screens/settings/option_menu.h"
#include "game/screens/settings/option_tabs.h"
#include "game/screens/settings/parental_lock.h"
#include "tests/game/ui/front_end_fixture.h"

using namespace engine;

namespace game {

class OptionsTest : public FrontEndTest {
protected:
    OptionsTest() { Click("OK"); }  // closes the welcome message

    static void Enter(std::string text, std::string button) {
        Run(0.5);
        Do("type", {std::move(text)});
        Click(std::move(button));
    }

    static std::vector<doc::Ptr<doc::Element>> Rows() {
        auto rows = UXMLDialog::FindOpen<UIOptionMenu>()->Root()->FindAll({}, "option");
        std::erase_if(rows, [](const auto& row) { return row->Has("hidden") || row->Has("action"); });
        return rows;
    }
    // What the player reads in the open tab: the value of each option
    static std::map<std::string, std::string> Values() {
        std::map<std::string, std::string> values;
        for (const auto& row : Rows()) values[row->Name()] = row->FindAll<doc::Label>().back()->Get();
        return values;
    }
};

TEST_F(OptionsTest, UnitsAreImperialUntilThePlayerSaysOtherwise) {
    const auto texts = [] {
        return GameUnits::SpeedFromMetresPerSecond(10) + ", " + GameUnits::MassFromKilograms(1000) + ", " +
               std::to_string(GameUnits::DistanceFromMetres(2.5f)) + GameUnits::DistanceLabel();
    };
    EXPECT_EQ(texts(), "22 MPH, 2,205 LB, 8FT");
    GameUnits::SetPreference(UnitSystem::Metric);
    EXPECT_EQ(texts(), "36 KM/H, 1,000 KG, 2M");
    Database::SetSystemProperty(Database::SystemPropertyEnum::Units, 7);
    EXPECT_FALSE(GameUnits::IsMetric());
}

TEST_F(OptionsTest, EachOptionChangesItselfAloneAndIsKept) {
    for (const auto tab : {UIOptionMenu::Gameplay, UIOptionMenu::Controls, UIOptionMenu::Audio, UIOptionMenu::Graphics}) {
        UIOptionMenu::Show({}, tab);
        Run(0.1);
        std::map<std::string, std::string> wanted = Values();
        for (const auto& row : Rows()) {
            std::string& value = wanted[row->Name()];
            const std::string before = value;
            for (const char* way : {"PadLeft", "PadRight"}) {  // it may be at one of its ends
                row->Focus();
                if (value == before) Pad(way), value = Values()[row->Name()];
            }
            EXPECT_NE(value, before) << row->Name();
            std::map<std::string, std::string> now = Values();
            now.erase("RESOLUTION");  // comes and goes with its own switch
            wanted.erase("RESOLUTION");
            EXPECT_EQ(now, wanted) << row->Name();
        }
        wanted = Values();
        if (tab == UIOptionMenu::Graphics) Click("APPLY");
        Click("options_back");
        UIOptionMenu::Show({}, tab);
        Run(0.1);
        EXPECT_EQ(Values(), wanted);
        Click("options_back");
    }
}

TEST_F(OptionsTest, ControlsAreKeptWhenItCloses) {
    int closed = 0;
    UIOptionMenu::Show([&] { closed++; }, UIOptionMenu::Controls);
    for (const char* button : {"PadDown", "PadRight", "PadDown", "PadDown", "PadRight", "PadRight", "PadB"}) Pad(button);
    const UIControls controls = UIControls::Retrieve();
    EXPECT_FLOAT_EQ(controls.sensitivity, 0.55f);
    EXPECT_EQ(controls.steeringMode, InputMode::Joystick);
    EXPECT_EQ(controls.throttleMode, InputMode::Joystick);
    EXPECT_EQ(closed, 1);
    Run(0.5);
    EXPECT_FALSE(UXMLDialog::TopModal()) << "the same press did not ask to exit";
}

TEST_F(OptionsTest, GraphicsAreSeenAtOnceAndKeptOnlyByApply) {
    UIOptionMenu::Show({}, UIOptionMenu::Graphics);
    Click("TEXTURES next");  // has no effect at the last choice
    Click("TEXTURES previous");
    EXPECT_EQ(Graphics::Settings().droppedMips, 1);
    EXPECT_EQ(Quality::Texture(), TextureQuality::Full);
    Click("CANCEL");
    EXPECT_EQ(Graphics::Settings().droppedMips, 0);
    Click("TEXTURES previous");
    Click("APPLY");
    Click("TEXTURES previous");
    Click("options_back");
    EXPECT_EQ(Quality::Texture(), TextureQuality::Half);
    EXPECT_EQ(Graphics::Settings().droppedMips, 1);
}

TEST_F(OptionsTest, ChatIsBehindThePasswordUntilThatIsReset) {
    SceneObject& chat = SceneObject::Create("chat");
    UIOptionParental::BindChat(chat.GetTransform(), true);
    Preferences::Set(UIOptionParental::PARENT_PASSWORD_KEY, "mud");  // older versions stored the password in this form

    UIOptionMenu::Show({}, UIOptionMenu::Parental);
    Run(0.1);
    EXPECT_TRUE(UXMLDialog::FindOpen<UIOptionMenu>()->Root()->Find("ONLINE CHAT")->Has("hidden"));
    Click("MODIFY PARENTAL CONTROLS");
    Enter("dust", "Enter");
    Sees("Incorrect password.");
    Click("OK");
    Click("MODIFY PARENTAL CONTROLS");
    Enter("mud", "Enter");
    Click("ONLINE CHAT");
    EXPECT_FALSE(chat.ActiveSelf());
    SceneObject& later = SceneObject::Create("the chat of another match");
    UIOptionParental::BindChat(later.GetTransform(), true);
    EXPECT_FALSE(later.ActiveSelf());

    const std::string stored = Preferences::Text(UIOptionParental::PARENT_PASSWORD_KEY);
    EXPECT_EQ(stored.find("mud"), std::string::npos);
    EXPECT_TRUE(UIOptionParental::OnValidatePassword("mud"));
    EXPECT_FALSE(UIOptionParental::OnValidatePassword(stored));

    Click("options_back");
    UIOptionMenu::Show({}, UIOptionMenu::Parental);
    Click("RESET PASSWORD");
    Enter(UIOptionParental::ResetCode(), "Enter");
    EXPECT_FALSE(UIOptionParental::OnCheckPassword());
}

TEST(ResetCodeTest, ChangesWithTheMonthAlone) {
    const auto on = [](int month, int day) { return UIOptionParental::ResetCode(DateTime::From({2031, month, day})); };
    EXPECT_EQ(on(5, 1), on(5, 31));
    EXPECT_NE(on(5, 31), on(6, 1));
    EXPECT_EQ(on(6, 1).size(), 4);
}

}  // namespace game
