#include <gtest/gtest.h>

#include "engine/scene/scene_object.h"
#include "engine/ui/doc/text_field.h"
#include "game/qa/support/draft.h"
#include "game/qa/support/inbox_board.h"
#include "game/qa/support/markdown.h"
#include "game/qa/support/report_chooser.h"
#include "game/qa/support/report_forms.h"
#include "game/qa/support/talk.h"
#include "tests/engine_test.h"
#include "tests/game/qa/remote_test.h"

namespace game {

TEST(SnagwireMarkdownRendererTest, SignsBecomeWhatTheyMean) {
    const struct {
        const char *source, *shown, *href;
    } cases[] = {
        {"**bold**, *slanted* and `code`", "bold, slanted and code", ""},
        {"two\nlines", "two\nlines", ""},
        {"a paragraph\r\n\r\nand another", "a paragraph|and another", ""},
        {"3. first\n7. second\n\n- a\n* b\n1. anew", "1. first|2. second|• a|• b|1. anew", ""},
        {"see [here](HTTPS://a.de) or [there](http://b.de)", "see here or there", "HTTPS://a.de"},
        {"[no](javascript:alert(1)) [nor](this", "[no](javascript:alert(1)) [nor](this", ""},
        {"2*3 and ``", "2*3 and ", ""},
        {"** alone", "** alone", ""},
        {" \n\n", "", ""},
    };
    for (const auto& [source, shown, href] : cases) {
        std::string all, first;
        for (const auto& block : SnagwireMarkdownRenderer::Blocks(source)) {
            all += (all.empty() ? "" : "|") + block.text;
            if (first.empty()) first = block.href;
        }
        EXPECT_EQ(all, shown) << source;
        EXPECT_EQ(first, href) << source;
    }
    EXPECT_EQ(SnagwireMarkdownRenderer::StripForPreview("- one\n2. *two* [three](https://a.de)"), "• one\ntwo three");
}

TEST(SnagwireReportChooserTest, TitlesAreFirstLines) {
    const std::string eighty(80, 'x');
    const std::pair<std::string, std::string> cases[] = {
        {" \n", "Bug report"}, {"\n\n wheels off \nand more", "wheels off"}, {eighty, eighty}, {eighty + "y", eighty + "…"}};
    for (const auto& [text, title] : cases) EXPECT_EQ(SnagwireReportChooser::FirstLine(text), title);
}

using SupportDraftTest = engine::EngineTest;

TEST_F(SupportDraftTest, WhatComesLaterIsAddedToWhatIsThere) {
    SupportDraft draft("test");
    for (const char* text : {"My wheel fell off", " \n", "And the horn is silent"}) draft.Append(text);
    EXPECT_EQ(draft.Text(), "My wheel fell off\n\nAnd the horn is silent");
    draft.Clear();
}

TEST_F(SupportDraftTest, WhatIsWrittenDuringSendingStandsBehindWhatComesBack) {
    SupportDraft draft("test");
    draft.SetText("My wheel");
    draft.BeginSending();
    draft.SetText("My horn");
    EXPECT_EQ(SupportDraft("test").Text(), "My wheel\n\nMy horn") << "the game may end before the service answers";
    draft.EndSending(true);
    EXPECT_EQ(draft.Text(), "My horn");
    draft.BeginSending();
    draft.SetText("My roof");
    draft.EndSending(false);
    EXPECT_EQ(draft.Text(), "My horn\n\nMy roof");
    draft.Clear();
}

class SupportScreensTest : public engine::EngineTest {
protected:
    SupportScreensTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
};

TEST_F(SupportScreensTest, ARefusedReportComesBackIntoTheFieldWhereHeWrites) {
    SnagwireInboxBoard::Open(SnagwireInboxBoard::ReportBug);
    Run(0.2);
    ASSERT_TRUE(UXMLDialog::TopModal());
    const auto field = UXMLDialog::TopModal()->Root()->Find<doc::TextField>("bug-text");
    const auto draft = SupportDraft::At("bug");
    draft->SetText("My wheel");
    Run(0.1);
    draft->Append("The horn is silent");
    Run(0.1);
    EXPECT_EQ(field->Value(), "My wheel\n\nThe horn is silent");
    draft->Clear();
    SupportTalk::EndAll();
}

TEST_F(RemoteTest, WhetherAScriptMayRunIsAskedAndNothingElse) {
    std::vector<PermissionResult> answers;
    auto& prompt = engine::SceneObject::Create("Prompt").Add<PermissionUI>();
    prompt.Init("Boost", "Makes trucks faster", [&](PermissionResult answer) { answers.push_back(answer); });
    Run(0.1);
    for (const char* answer : {"Deny", "Always Allow", "Allow Once"}) {
        const Json done = Ask("POST", "/action", std::string(R"({"action":"click","text":")") + answer + "\"}");
        EXPECT_TRUE(done.AsMap()->GetBool("ok")) << done.Serialize();
    }
    using enum PermissionResult;
    EXPECT_EQ(answers, (std::vector{Deny, AllowAlways, AllowOnce})) << "it stays until whoever shows it removes it";
}

}  // namespace game
