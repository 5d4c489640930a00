#include "game/framework/core/version.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/right_to_left.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class TextsTest : public EngineTest {
protected:
    TextsTest() : EngineTest({.content = {"content"}, .pictures = false}) {}
};

TEST_F(TextsTest, DialogsSpeakEnglishAndArabic) {
    const auto in = [](LanguageId language, const char* key) {
        return Language::GetTranslation(language, LanguageKey(key));
    };
    EXPECT_EQ(in(LanguageId::English, "menu_dont_show_again"), "Don't Show Again");
    EXPECT_EQ(in(LanguageId::English, "none"), "");
    for (const char* key : {"menu_ok", "menu_cancel", "menu_confirm", "menu_yes", "menu_no", "menu_done", "menu_close",
                            "menu_dont_show_again", "retry", "Discard", "message_something_went_wrong"}) {
        EXPECT_NE(in(LanguageId::English, key), key);
        EXPECT_TRUE(HasRightToLeft(in(LanguageId::Arabic, key))) << key;
    }
}

TEST_F(TextsTest, TheProgramKnowsItsVersion) { EXPECT_EQ(Version::Application().Full(), "2.9.441.0"); }

}  // namespace game
