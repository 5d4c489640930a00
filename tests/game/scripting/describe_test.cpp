#include <gtest/gtest.h>

#include "game/framework/localization/language.h"
#include "game/scripting/describe/describe.h"
#include "game/scripting/describe/notes.h"
#include "game/scripting/describe/router.h"
#include "tests/engine_test.h"

namespace game::Tests {
namespace {

// A level with a few scripts, and an assistant that gives the prepared answers in their order.
struct FakeHost final : IAiDescribeHost, std::enable_shared_from_this<FakeHost> {
    engine::Task<AiResult> RequestAsync(AiRequest request, Progress progress, engine::Cancel cancel) override {
        asked.push_back(std::move(request));
        progress({"thinking", ""});
        if (holds) co_await *holds;
        if (cancel.Requested()) throw engine::Cancelled();
        if (answers.empty()) throw engine::Error("Nobody expected this.");
        AiResult answer = std::move(answers.front());
        answers.pop_front();
        co_return answer;
    }
    std::string DeviceJson() override { return "{}"; }

    std::optional<AiEntryInfo> Entry(const std::string& id) override {
        const auto entry = entries.find(id);
        return entry == entries.end() ? std::nullopt : std::optional(entry->second);
    }
    std::string Add(const AiSnapshot& wanted) override {
        if (refuses) return "";
        const std::string id = "e" + std::to_string(++made);
        entries[id] = {.id = id, .path = "Level/Mods/" + wanted.name + ".cs", .properties = settings};
        return Apply(id, wanted);
    }
    std::string Apply(const std::string& id, const AiSnapshot& wanted) override {
        if (refuses) return "";
        if (!entries.contains(id)) return Add(wanted);
        AiEntryInfo& entry = entries[id];
        entry.kind = wanted.kind, entry.name = wanted.name, entry.source = wanted.source;
        entry.files = wanted.files, entry.values = wanted.values;
        return id;
    }
    void Remove(const std::string& id) override { entries.erase(id); }
    bool Testing() override { return false; }
    std::optional<std::string> StartTest(const std::string& id) override { return "No road for " + id; }

    std::map<std::string, AiEntryInfo> entries;
    ScriptProperties settings{
        {.kind = ScriptPropertyKind::Int, .field = "Goal", .label = "Goal", .byDefault = "3"},
        {.kind = ScriptPropertyKind::Color, .field = "Shade", .label = "Shade", .byDefault = "#FFFFFFFF"},
    };
    std::deque<AiResult> answers;
    std::vector<AiRequest> asked;
    std::optional<engine::Promise<>> holds;
    int made = 0;
    bool refuses = false;
};

class DescribeTest : public engine::EngineTest {
protected:
    DescribeTest() : EngineTest({.content = {"tests/game/framework/texts"}, .pictures = false}) {}
    ~DescribeTest() override { talk->Stop(); }

    AiResult Made() const {
        return {.ok = true,
                .edits = {{.path = "Level/Mods/bounce_wallsFast.cs", .code = "int a;"},
                          {.path = "Level/Mods/bounce_wallsFast/hud.uxml", .code = "<UXML/>"},
                          {.path = "Level/Mods/Other.txt", .code = "not mine"}}};
    }
    void Make() {  // creates a script without any questions
        host.answers = {{.ok = true, .ready = true}, Made()};
        talk->Send("Trucks bounce", false);
    }
    std::string Notice() const { return talk->Notice() ? std::string(talk->Notice()->text.English()) : ""; }
    AiEntryInfo Entry() const { return talk->Entry().value(); }
    std::vector<AiTurn> Turns() const { return talk->History().Of(talk->EntryId()); }

    const std::shared_ptr<FakeHost> owned = std::make_shared<FakeHost>();
    FakeHost& host = *owned;
    std::shared_ptr<AiDescribe> talk = std::make_shared<AiDescribe>(host);
};

TEST_F(DescribeTest, AsksBeforeItMakesAScript) {
    host.answers = {{.ok = true, .questions = {{"a", "How high?", {"Low", "High"}, 1}, {"b", "How often?", {"Once"}}}},
                    {.ok = true, .questions = {{"c", "For whom?", {"All"}, 0}}, .final = true},
                    Made()};
    talk->Target("mod", "");
    talk->Send("  Trucks bounce  ", false);
    EXPECT_EQ(talk->AnswerOf("a"), "High");  // the recommended answer
    talk->Choose("b", " Twice a minute ");
    talk->Choose("unknown", "x");
    talk->Choose("a", "");
    talk->Continue("And with sparks");
    ASSERT_EQ(talk->Exchange().size(), 3u);
    talk->Continue("");
    ASSERT_EQ(host.asked.size(), 3u);
    EXPECT_EQ(host.asked[1].round, 2);
    EXPECT_EQ(host.asked[1].answers[0].answer, "");  // the question stays unanswered
    EXPECT_EQ(host.asked[2].prompt,
              "Trucks bounce\n\nPlayer's choices:\n- How often? Twice a minute\n- Player: And with sparks\n- For whom? All");
    EXPECT_EQ(Notice(), "Added to your level.");
    EXPECT_EQ(Entry().name, "bounce walls Fast");
    EXPECT_EQ(Entry().files.at("hud.uxml"), "<UXML/>");
    EXPECT_FALSE(Entry().files.contains("Other.txt"));
    EXPECT_EQ(Turns().at(0).choices.size(), 3u);
}

TEST_F(DescribeTest, TellsWhatWentWrongAndTriesAgain) {
    host.answers = {AiResult::Failure(0, "offline", "")};
    talk->Send("Trucks bounce", false);
    EXPECT_EQ(Notice(), "Can't reach the mod maker. Check your connection and try again.");
    // If no questions can be asked, the script can still be written. Unexpected failures are reported, too.
    host.answers = {AiResult::Failure(503, "ai_unavailable", "")};
    talk->Act(AiNotice::TryAgain);
    EXPECT_EQ(Notice(), "Something went wrong. Try again.");
    EXPECT_FALSE(talk->Busy());
    host.answers = {{.ok = true}, Made()};  // first an answer without a valid script, then a correct one
    talk->Act(AiNotice::TryAgain);
    EXPECT_EQ(talk->Notice()->action, AiNotice::TryAgain);
    talk->Act(AiNotice::TryAgain);
    EXPECT_EQ(Notice(), "Added to your level.");
    EXPECT_EQ(host.asked.back().op, "create");
    host.refuses = true;
    host.answers = {{.ok = true, .set = {{"Goal", 7}}}};
    talk->Send("Seven", false);
    EXPECT_EQ(Notice(), "That change couldn't go into your level.");
    EXPECT_EQ(Turns().size(), 1u);
}

TEST_F(DescribeTest, EachChangeCanBeTakenBack) {
    Make();
    const std::string first = talk->EntryId();
    host.answers = {{.ok = true, .set = {{"Goal", 4.5}, {"Shade", "#ff0000"}, {"Speed", 3}}},
                    {.ok = true, .set = {{"Goal", 4}}}};
    talk->Send("More", false);
    EXPECT_EQ(Turns().back().summary, "Goal 3 → 4, Shade #FFFFFF → #FF0000");
    EXPECT_EQ(Entry().values.at("Shade"), "#FF0000FF");
    talk->Send("Once more", false);  // ignored, since nothing has changed
    EXPECT_EQ(Notice(), "Changed.");

    const int made = Turns().at(0).id, changed = Turns().at(1).id;
    EXPECT_FALSE(talk->Undo(made));  // the latest change must be undone first
    EXPECT_TRUE(talk->Undo(changed));
    EXPECT_TRUE(Entry().values.empty());
    EXPECT_TRUE(talk->Undo(made));
    EXPECT_TRUE(host.entries.empty());
    EXPECT_FALSE(talk->Redo(changed));
    EXPECT_TRUE(talk->Redo(made));  // the script returns with another id, and everything that refers to it must follow
    EXPECT_NE(talk->EntryId(), first);
    EXPECT_TRUE(talk->Redo(changed));
    EXPECT_EQ(Entry().values.at("Goal"), "4");
    EXPECT_EQ(host.entries.size(), 1u);
}

TEST_F(DescribeTest, KeepsWhatThePlayerDoesMeanwhile) {
    Make();
    host.holds.emplace();
    host.answers = {{.ok = true, .set = {{"Goal", 9}}}, {.ok = true, .set = {{"Goal", 10}}}};
    talk->Send("Nine", false);
    EXPECT_TRUE(talk->Busy());
    EXPECT_FALSE(talk->Undo(Turns().at(0).id));
    talk->SetValue("Shade", "#00FF00FF");  // with a slider or a swatch
    talk->Queue("No,", false);
    talk->Queue("ten", false);
    host.holds->TrySet();
    EXPECT_FALSE(talk->Busy());
    EXPECT_EQ(host.asked.back().prompt, "No,\nten");
    EXPECT_EQ(Entry().values, (TextMap{{"Goal", "10"}, {"Shade", "#00FF00FF"}}));
    const AiTurn last = Turns().back();
    talk->Undo(last.id);
    EXPECT_EQ(Entry().values, (TextMap{{"Goal", "9"}, {"Shade", "#00FF00FF"}}));

    host.holds.emplace();
    talk->Send("Twelve", false);
    talk->Queue("Thirteen", false);
    talk->Cancel();
    host.holds->TrySet();
    EXPECT_FALSE(talk->Notice());
    EXPECT_EQ(talk->TakePending(), "Thirteen");  // the text returns to the input field
}

TEST_F(DescribeTest, AnAnswerIsForTheScriptThatWasAskedAbout) {
    Make();
    const std::string first = talk->EntryId();
    host.entries["other"] = {.id = "other", .kind = "mod", .path = "Level/Mods/other.cs", .properties = host.settings};
    const auto answerAfter = [&](std::deque<AiResult> answers, std::string_view prompt,
                                 const std::function<void()>& meanwhile) {
        host.holds.emplace();
        host.answers = std::move(answers);
        talk->Send(std::string(prompt), false);
        meanwhile();
        host.holds->TrySet();
        EXPECT_FALSE(talk->Busy());
    };
    const auto lookAtOther = [&] { talk->Target("mod", "other"); };

    answerAfter({{.ok = true, .set = {{"Goal", 9}}}}, "Nine", lookAtOther);
    EXPECT_EQ(host.entries[first].values.at("Goal"), "9");
    EXPECT_TRUE(Entry().values.empty());
    EXPECT_FALSE(talk->Notice());
    EXPECT_EQ(talk->LastPrompt(), "");

    talk->Target("mode", first);
    answerAfter({AiResult::Failure(0, "offline", "")}, "Ten", lookAtOther);
    EXPECT_EQ(talk->Notice()->action, AiNotice::None);  // a new attempt would change the other script

    const AiResult asks{.ok = true, .questions = {{"a", "How high?", {"Low"}}}};
    talk->Target("mode", "");
    answerAfter({asks}, "A duel", lookAtOther);
    EXPECT_FALSE(talk->Asking());
    talk->Target("mode", "");
    // The author opens the page again while the assistant works.
    answerAfter({asks}, "A duel", [&] { talk->Target("mode", ""); });
    EXPECT_TRUE(talk->Asking());
    host.holds.emplace();
    host.answers = {Made()};
    talk->MakeNow("");
    lookAtOther();
    host.holds->TrySet();
    EXPECT_EQ(talk->EntryId(), "other");
    EXPECT_EQ(host.entries.at("e2").kind, "mode");
}

TEST_F(DescribeTest, ChangesFindAScriptThatWasRenamed) {
    Make();
    const std::string path = Entry().path;
    // The script has no such property any more, so it must be written again.
    host.entries.at(talk->EntryId()).properties.clear();
    host.holds.emplace();
    host.answers = {{.ok = true, .edits = {{.path = path, .code = "int b;"}}}};
    talk->Send("Another rule", false);
    host.entries.at(talk->EntryId()).path = "Level/Mods/duel.cs";
    host.holds->TrySet();
    EXPECT_EQ(Entry().source, "int b;");
    host.answers = {{.ok = true, .edits = {{.path = "Level/Mods/elsewhere.cs", .code = "int c;"}}}};
    talk->Send("Another rule", false);
    EXPECT_EQ(Notice(), "That change couldn't go into your level.");
    EXPECT_EQ(Turns().size(), 2u);
    host.answers = {AiResult::Failure(400, "bad_request", "code is too long")};
    talk->Send("Another rule", false);
    EXPECT_EQ(Language::GetTranslation(talk->Notice()->text), "code is too long");
    EXPECT_EQ(talk->Notice()->action, AiNotice::None);
}

TEST_F(DescribeTest, RedoBringsBackWhatWasTypedSince) {
    Make();
    const int made = Turns().at(0).id;
    host.entries.at(talk->EntryId()).source = "int mine;";
    talk->Undo(made);
    EXPECT_TRUE(host.entries.empty());
    talk->Redo(made);
    EXPECT_EQ(Entry().source, "int mine;");
}

TEST_F(DescribeTest, GoesOnWhereItsNotesEnd) {
    Make();
    TextMap files = Entry().files;
    for (int i = 0; i < 12; i++)
        files = AiNotes::With(files, {}, {"tweak", "Wish\n " + std::to_string(i), i ? "Done" : " "});
    files = AiNotes::With(files, "It bounces.\n## Recent\n- [x] y", {"adjust", std::string(400, 'a'), ""});
    EXPECT_EQ(AiNotes::Of(files), "It bounces.");
    const std::vector<AiRecent> recent = AiNotes::RecentOf(files);
    ASSERT_EQ(recent.size(), 10u);
    EXPECT_EQ(recent[0].prompt, "Wish 3");
    EXPECT_EQ(recent[0].summary, "Done");
    EXPECT_EQ(recent[9].prompt, std::string(299, 'a') + "…");

    EXPECT_EQ(AiNotes::WithoutRecent(files).at("ai.md"), "It bounces.\n");  // in the form in which other players get it
    files["ai.md"] += "- [tweak] By hand\n";
    EXPECT_EQ(AiNotes::RecentOf(files).size(), 10u);

    host.entries["other"] = {.id = "other", .kind = "mode", .files = files};
    talk->Target("mod", "other");
    EXPECT_EQ(talk->Kind(), "mode");
    ASSERT_EQ(Turns().size(), 10u);
    EXPECT_FALSE(talk->Undo(Turns().back().id));  // files that existed before aren't removed
}

TEST_F(DescribeTest, WordsDecideWhatIsAskedFor) {
    AiEntryInfo plain, shown{.files = {{"HUD.uxml", ""}}}, adjustable{.files = shown.files, .properties = host.settings};
    const std::tuple<const char*, std::optional<AiEntryInfo>, bool, std::string_view> cases[]{
        {"Make the score bigger", {}, false, "create"},
        {"Make the score bigger", shown, false, "style"},
        {"Make the score bigger", plain, false, "tweak"},
        {"Make the score bigger every second", shown, false, "tweak"},
        {"Make the score bigger every second", adjustable, false, "adjust"},
        {"I moved; redo", adjustable, false, "adjust"},  // the words "move" and "red" are only parts of other words here
        {"Ümove it", adjustable, false, "adjust"},
        {"RED.", adjustable, false, "style"},
        {"Twice as strong", adjustable, true, "style"},
        {"Twice as strong", plain, true, "tweak"},
    };
    for (const auto& [prompt, entry, look, op] : cases) EXPECT_EQ(AiRouter::Pick(prompt, entry, look), op) << prompt;
}

TEST_F(DescribeTest, WhoWantsThingsElsewhereCanMoveThemByHand) {
    Make();
    for (const auto& [prompt, action] : {std::pair("Make the score red", AiNotice::None),
                                         std::pair("Move the score to the top corner", AiNotice::Arrange)}) {
        host.answers = {{.ok = true, .edits = {{.path = "Level/Mods/bounce walls Fast/hud.uxml", .code = prompt}}}};
        talk->Send(prompt, false);
        ASSERT_EQ(Entry().files.at("hud.uxml"), prompt);
        EXPECT_EQ(talk->Notice()->action, action);
    }
    talk->Act(AiNotice::Arrange);  // no test is running, so this has no effect
    EXPECT_EQ(Notice(), "Start testing the level first.");
}

TEST_F(DescribeTest, ValuesOfTheModelMustFit) {
    using enum ScriptPropertyKind;
    const std::tuple<ScriptPropertyKind, Json, std::optional<std::string>> cases[]{
        {Int, 2.5, "2"},
        {Int, "3.5", "4"},
        {Int, 1e300, "2147483647"},
        {Int, true, {}},
        {Float, 0.1, "0.1"},
        {Float, 1e300, {}},
        {Bool, true, "1"},
        {Bool, 1, {}},
        {Text, "a", "a"},
        {Text, 1, {}},
        {Color, "#f80", "#FF8800FF"},
        {Color, "loud", {}},
        {Object, "a", {}},
    };
    for (const auto& [kind, value, stored] : cases)
        EXPECT_EQ(AiDescribe::Stored({.kind = kind, .field = "x"}, value), stored) << value.Serialize();
}

}  // namespace
}  // namespace game::Tests
