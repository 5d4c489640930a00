#include "game/framework/localization/language.h"

#include "engine/core/error.h"
#include "tests/engine_test.h"

using namespace engine;

namespace VYRFramework {

class LanguageTest : public EngineTest {
protected:
    LanguageTest() : EngineTest({.content = {"content"}, .pictures = false}) {}
};

TEST_F(LanguageTest, TranslatesByTableThenDefaultThenKey) {
    EXPECT_EQ(Language::GetTranslation({"menu_ok", "Fine"}), "OK");
    EXPECT_EQ(Language::GetTranslation({"unknown_key", "Quit"}), "Quit");
    EXPECT_EQ(Language::GetTranslation({"unknown_key", ""}), "");
    EXPECT_EQ(Language::GetTranslation({"unknown_key"}), "unknown_key");
    EXPECT_EQ(Language::GetTranslation(LanguageKey::None), "");
    EXPECT_EQ(Language::GetTranslation(LanguageKey::Raw("{0}")), "{0}");
    EXPECT_EQ(Language::GetTranslation(LanguageKey::Format("{0} of {1}", 3, LanguageKey("menu_ok"))), "3 of OK");
}

}  // namespace VYRFramework
