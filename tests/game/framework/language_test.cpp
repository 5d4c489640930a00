#include "game/framework/localization/language.h"

#include "engine/core/error.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/name_order.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/localization/right_to_left.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

using Language::GetTranslation;

class LanguageTest : public EngineTest {
protected:
    LanguageTest() : EngineTest({.content = {"tests/game/framework/texts"}, .pictures = false}) {
        Language::SetLanguage(LanguageId::English);
    }
};

TEST_F(LanguageTest, TakesTheTableThenTheDefaultThenTheKey) {
    EXPECT_EQ(GetTranslation({"twice", "default"}), "first");
    EXPECT_EQ(GetTranslation({"empty", "default"}), "") << "an empty phrase is a phrase";
    EXPECT_EQ(GetTranslation({"unknown", "default"}), "default");
    EXPECT_EQ(GetTranslation({"unknown", ""}), "");
    EXPECT_EQ(GetTranslation({"unknown"}), "unknown");
    EXPECT_EQ(GetTranslation(LanguageKey::None), "");
    EXPECT_EQ(GetTranslation(LanguageId::French, {"quit"}), "Quitter");
    EXPECT_EQ(GetTranslation(LanguageId::Hindi, {"quit"}), "#Unsupported_Language | Hindi");

    std::string raw;
    EXPECT_FALSE(Language::TryGetRawTranslation("fr", "twice", raw));
    EXPECT_EQ(raw, "#twice | fr");
    EXPECT_TRUE(Language::TryGetRawTranslation("en", "points", raw));
    EXPECT_EQ(raw, "{0:N0} points");
}

TEST_F(LanguageTest, ReadsTablesWithQuotesAndLineBreaks) {
    EXPECT_EQ(GetTranslation({"quoted"}), "He said \"go\", and\r\nwent");
    EXPECT_EQ(GetTranslation({"lines"}), "one\ntwo");
    EXPECT_EQ(GetTranslation({"last"}), "end");
    EXPECT_EQ(GetTranslation({"no text"}), "no text");
}

TEST_F(LanguageTest, FillsInArguments) {
    EXPECT_EQ(GetTranslation(LanguageKey("points").With(12345)), "12,345 points");
    EXPECT_EQ(GetTranslation({"points"}), "{0:N0} points") << "without arguments, braces are braces";
    EXPECT_EQ(GetTranslation(LanguageKey::Raw("{0}")), "{0}");
    EXPECT_EQ(GetTranslation(LanguageKey::Raw(Value())), "");

    const LanguageKey nested = LanguageKey::Format("{0} / {1}", LanguageKey("points").With(3), LanguageKey("quit", "Quit"));
    EXPECT_EQ(GetTranslation(nested), "3 points / Quit");
    EXPECT_EQ(GetTranslation(LanguageId::French, nested), "Points : 3 / Quitter");

    try {
        GetTranslation(LanguageKey("broken").With(1));
        FAIL();
    } catch (const ArgumentError& error) {
        EXPECT_TRUE(std::string(error.what()).ends_with("key: broken language: en phrase: ||{1}|| arg count: 1"));
    }
}

TEST_F(LanguageTest, TellsWhoListensOfAChange) {
    std::vector<LanguageId> heard;
    const Subscription listening = Language::OnLanguageChanged.Add([&](LanguageId id) { heard.push_back(id); });
    Logged logged;
    Language::SetLanguage(LanguageId::French);
    Language::SetLanguage(LanguageId::French);
    EXPECT_EQ(heard, std::vector{LanguageId::French});
    EXPECT_EQ(logged.messages, "Language set: fr\n");
    EXPECT_THROW(Language::SetLanguage(LanguageId::German), Error);
    EXPECT_EQ(Language::ISOCode(), "fr");
    EXPECT_EQ(Language::FindSupportedLanguage("ar")->language, LanguageId::Arabic);
    EXPECT_EQ(Language::FindSupportedLanguage("AR"), nullptr);
}

// Read from right to left: "won", the tag, the name, the tag, "the race".
TEST_F(LanguageTest, ArabicComesAsItStandsOnTheScreen) {
    const std::string screen = GetTranslation(LanguageId::Arabic, LanguageKey("won").With("Ann 🚚 <3 Bo"));
    EXPECT_TRUE(screen.contains("\u200B>b/<\u200BAnn 🚚 ‹3 Bo\u200B>b<\u200B")) << screen;
    EXPECT_TRUE(screen.ends_with("\uFEAF\uFE8E\uFED3")) << "three joined letters, the first at the right";
    EXPECT_TRUE(Reversed(screen).contains("<b>\u200BoB 3‹ 🚚 nnA\u200B</b>")) << "letters of several bytes stay whole";

    const auto inside = LanguageKey::Format("{0} {1}", LanguageKey("quit"), 25);
    EXPECT_EQ(GetTranslation(LanguageId::Arabic, inside), "25 " + GetTranslation(LanguageId::Arabic, {"quit"}));
    const auto translated = LanguageKey::Format("{0} {1}", GetTranslation(LanguageId::Arabic, {"quit"}), 25);
    EXPECT_EQ(GetTranslation(LanguageId::Arabic, translated), GetTranslation(LanguageId::Arabic, inside));
    for (const LanguageKey& key : {LanguageKey("quit"), LanguageKey("won").With("Ann")}) {
        const std::string once = GetTranslation(LanguageId::Arabic, key);
        EXPECT_EQ(GetTranslation(LanguageId::Arabic, LanguageKey::Raw(once)), once);
    }
    EXPECT_EQ(GetTranslation(LanguageId::Arabic, {"unknown", "Not <b>yet</b> translated."}), "Not <b>yet</b> translated.");
    Language::SetLanguage(LanguageId::Arabic);
    EXPECT_EQ(Language::Joined({GetTranslation({"quit"}), ": ", "CM7"}),
              GetTranslation(LanguageKey::Format("{0}: {1}", LanguageKey("quit"), "CM7")));
    EXPECT_EQ(Language::Joined({"Mud", ": ", "CM7"}), "Mud: CM7");
    EXPECT_EQ(Language::Joined({FixRightToLeft("<b>بال</b> (حر)"), " 3"}), FixRightToLeft("<b>بال</b> (حر) 3"));
    EXPECT_EQ(Language::Joined({FixRightToLeft("بالتناوب"), " 3"}), FixRightToLeft("بالتناوب 3")) << "no other letters";
    EXPECT_EQ(FixRightToLeft("אב.\nab!\nגד."), ".דג\nab!\n.בא") << "each line has its own full stop";
    EXPECT_EQ(FixRightToLeft(FixRightToLeft("אב.\nגד.")), "אב.\nגד.");
    EXPECT_EQ(FixRightToLeft("+478 אב"), "בא +478");
    const std::string price = FixRightToLeft("$5,000 عند لعب");
    EXPECT_EQ(FixRightToLeft(InReadingOrder(price)), price) << "also as a part of another text";
}

TEST_F(LanguageTest, NamesRestyleNothing) {
    EXPECT_EQ(GetTranslation(LanguageKey("unknown", "<b>Remove</b> {0}?").With("<size=70>Derby</size>")),
              "<b>Remove</b> ‹size=70›Derby‹/size›?");
}

TEST_F(LanguageTest, FormatsForTheLanguageOfThePlayer) {
    Language::SetLanguage(LanguageId::French);
    EXPECT_EQ(Language::GetDateTimeFormatInfo().months[7], "août");
    EXPECT_EQ(Language::FormattingCulture().decimalSeparator, ",");
    Language::SetLanguage(LanguageId::ChineseSimplified);
    EXPECT_EQ(&Language::FormattingCulture(), &CultureInfo::Invariant()) << "it belongs to no country";
    EXPECT_EQ(LanguageInfo::TryGetLanguageInfo(LanguageId::Thai)->Culture().shortMonths[0], "ม.ค.");
    EXPECT_EQ(&CultureInfo::Get(12345678), &CultureInfo::Get(12345678));
    EXPECT_EQ(CultureInfo::Get(12345678).months[0], "January") << "nobody knows it";
}

TEST_F(LanguageTest, WritesPlaces) {
    const std::pair<int, const char*> places[] = {{-1, "-1"},   {0, "0"},       {1, "1st"},     {2, "2nd"},
                                                  {3, "3rd"},   {4, "4th"},     {11, "11th"},   {13, "13th"},
                                                  {21, "21st"}, {112, "112th"}, {122, "122nd"}, {1001, "1,001st"}};
    for (const auto& [place, text] : places) EXPECT_EQ(ToFormattedOrdinal(place), text);
    EXPECT_EQ(ToLocalizedOrdinal(22), "ordinal_2");
    EXPECT_EQ(ToLocalizedOrdinal(111), "ordinal_n");
    EXPECT_EQ(ToLocalizedOrdinal(-5), "-5");
}

TEST_F(LanguageTest, TranslatesMarkedElementsOfADocumentOnce) {
    using namespace ui::doc;
    Language::SetLanguage(LanguageId::French);
    const auto root = std::make_shared<Label>("quit");
    const auto plain = root->AddNew<Label>("quit");
    const auto field = root->AddNew<TextField>();
    field->SetCaption("quit");
    for (Element* marked : {static_cast<Element*>(root.get()), static_cast<Element*>(field.get())}) marked->Class("loc");
    LocalizeTree(*root);
    EXPECT_EQ(root->Get(), "Quitter");
    EXPECT_EQ(plain->Get(), "quit");
    EXPECT_EQ(field->Caption(), "Quitter");
    EXPECT_EQ(field->placeholder, "");
    root->Set("quit");
    LocalizeTree(*root);
    EXPECT_EQ(root->Get(), "quit");
}

TEST_F(LanguageTest, NamesStandWhereTheLanguageHasThem) {
    const auto sorted = [] {
        std::vector<std::string> names{"zoo", "Zebra", "green", "Ärger", "أسد", "Zorro", "art", "ARENA 2"};
        std::ranges::sort(names, {}, NameOrder);
        return names;
    };
    EXPECT_EQ(sorted(), (std::vector<std::string>{"ARENA 2", "Ärger", "art", "green", "Zebra", "zoo", "Zorro", "أسد"}));
    Language::SetLanguage(LanguageId::Arabic);
    EXPECT_EQ(sorted().front(), "أسد");
}

}  // namespace game
