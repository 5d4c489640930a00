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

namespace VYRFramework {

class LocalizerTest : public EngineTest {
protected:
    LocalizerTest() : EngineTest({.content = {"tests/game/framework/texts"}, .pictures = false}) {
        Language::SetLanguage(LanguageId::English);
    }
    Localizer localizer;
    ui::canvas::Label& label = SceneObject::Create("Label").Add<ui::canvas::Label>();
};

TEST_F(LocalizerTest, KeepsTheTextOfALabel) {
    const LanguageKey quit("quit", "Quit");
    localizer.Set(label, quit);
    EXPECT_EQ(label.text, "Quit");
    label.text = "disturbed";
    localizer.Set(label, quit);
    EXPECT_EQ(label.text, "Quit");
    localizer.Set(label, LanguageKey("points").With(5));
    EXPECT_EQ(label.text, "5 points");
    localizer.Set(label, LanguageKey::None.With(42));
    EXPECT_EQ(label.text, "42");
    EXPECT_THROW(localizer.Set(label, LanguageKey::None), InvalidOperation);
    SetWithFallback(localizer, label, LanguageKey::None, quit);
    EXPECT_EQ(label.text, "Quit");
}

TEST_F(LocalizerTest, FollowsTheLanguage) {
    auto& unbound = SceneObject::Create("Unbound").Add<ui::canvas::Label>();
    auto& destroyed = SceneObject::Create("Destroyed").Add<ui::canvas::Label>();
    for (auto* each : {&label, &unbound, &destroyed}) localizer.Set(*each, {"quit", "Quit"});
    localizer.Unbind(unbound);
    DestroyNow(&destroyed);
    Language::SetLanguage(LanguageId::French);
    EXPECT_EQ(label.text, "Quitter");
    EXPECT_EQ(unbound.text, "Quit");

    Language::SetLanguage(LanguageId::Arabic);
    EXPECT_TRUE(label.style.fromRight);
    EXPECT_EQ(Reversed(label.text), Language::GetTranslation({"quit"}));
    localizer.Set(label, {"points", "Never translated"});
    EXPECT_FALSE(label.style.fromRight) << "or its lines would come in the wrong order";
    EXPECT_EQ(label.text, "Never translated");
}

TEST_F(LocalizerTest, GivesALabelItsFirstFontBack) {
    ui::Font &first = ui::Font::Create("First"), &other = ui::Font::Create("Other");
    label.style.font = &first;
    localizer.Set(label, {"a"});
    label.style.font = &other;
    localizer.Set(label, {"a"});
    EXPECT_EQ(label.style.font.Get(), &other) << "nothing changed, so nothing happens";
    localizer.Set(label, {"b"});
    EXPECT_EQ(label.style.font.Get(), &first);
}

TEST_F(LocalizerTest, TranslatesLabelsOfTemplates) {
    SceneObject& object = label.GetObject();
    object.SetActive(false);
    auto& text = object.Add<LocalizedText>();
    text.m_localizationKey = "quit";
    object.SetActive(true);
    EXPECT_EQ(label.text, "quit");
    Language::SetLanguage(LanguageId::French);
    EXPECT_EQ(label.text, "Quitter");
    text.Set("twice");
    DestroyNow(&text);
    Language::SetLanguage(LanguageId::English);
    EXPECT_EQ(label.text, "twice") << "nobody looks after it any more";
}

}  // namespace VYRFramework
