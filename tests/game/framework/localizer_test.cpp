#include "game/framework/localization/localizer.h"

#include "engine/core/error.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/font.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/localized_text.h"
#include "game/framework/localization/right_to_left.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class LocalizerTest : public EngineTest {
protected:
    LocalizerTest() : EngineTest({.content = {"tests/game/framework/texts"}, .pictures = false}) {
        Language::SetLanguage(LanguageId::English);
    }
    Localizer localizer_;
    ui::canvas::Label& label_ = SceneObject::Create("Label").Add<ui::canvas::Label>();
};

TEST_F(LocalizerTest, KeepsTheTextOfALabel) {
    const LanguageKey quit("quit", "Quit");
    localizer_.Set(label_, quit);
    EXPECT_EQ(label_.text, "Quit");
    label_.text = "disturbed";
    localizer_.Set(label_, quit);
    EXPECT_EQ(label_.text, "Quit");
    localizer_.Set(label_, LanguageKey("points").With(5));
    EXPECT_EQ(label_.text, "5 points");
    localizer_.Set(label_, LanguageKey::None.With(42));
    EXPECT_EQ(label_.text, "42");
    EXPECT_THROW(localizer_.Set(label_, LanguageKey::None), InvalidOperation);
    SetWithFallback(localizer_, label_, LanguageKey::None, quit);
    EXPECT_EQ(label_.text, "Quit");
}

TEST_F(LocalizerTest, FollowsTheLanguage) {
    auto& unbound = SceneObject::Create("Unbound").Add<ui::canvas::Label>();
    auto& destroyed = SceneObject::Create("Destroyed").Add<ui::canvas::Label>();
    for (auto* each : {&label_, &unbound, &destroyed}) localizer_.Set(*each, {"quit", "Quit"});
    localizer_.Unbind(unbound);
    DestroyNow(&destroyed);
    Language::SetLanguage(LanguageId::French);
    EXPECT_EQ(label_.text, "Quitter");
    EXPECT_EQ(unbound.text, "Quit");

    Language::SetLanguage(LanguageId::Arabic);
    EXPECT_TRUE(label_.style.fromRight);
    EXPECT_EQ(Reversed(label_.text), Language::GetTranslation({"quit"}));
    localizer_.Set(label_, LanguageKey("points", "Never translated").With(5));
    EXPECT_FALSE(label_.style.fromRight) << "or its lines would come in the wrong order";
    EXPECT_EQ(label_.text, "5 points") << "what Arabic lacks comes from the English table";
}

TEST_F(LocalizerTest, GivesALabelItsFirstFontBack) {
    ui::Font &first = ui::Font::Create("First"), &other = ui::Font::Create("Other");
    label_.style.font = &first;
    localizer_.Set(label_, {"a"});
    label_.style.font = &other;
    localizer_.Set(label_, {"a"});
    EXPECT_EQ(label_.style.font.Get(), &other) << "nothing changed, so nothing happens";
    localizer_.Set(label_, {"b"});
    EXPECT_EQ(label_.style.font.Get(), &first);
}

TEST_F(LocalizerTest, TranslatesLabelsOfTemplates) {
    SceneObject& object = label_.GetObject();
    object.SetActive(false);
    auto& text = object.Add<LocalizedText>();
    text.localizationKey = "quit";
    object.SetActive(true);
    EXPECT_EQ(label_.text, "quit");
    Language::SetLanguage(LanguageId::French);
    EXPECT_EQ(label_.text, "Quitter");
    DestroyNow(&text);
    Language::SetLanguage(LanguageId::English);
    EXPECT_EQ(label_.text, "Quitter") << "nobody looks after it any more";
}

}  // namespace game
