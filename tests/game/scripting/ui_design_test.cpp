#include <future>

#include "game/scripting/host/ui/design/markup_text.h"
#include "game/scripting/host/ui/design/preview.h"
#include "game/scripting/ide/designer.h"
#include "tests/game/scripting/script_ui_stage.h"

namespace game {
namespace {

TEST(MarkupTextTest, AChangeLeavesAllElseAsItWasWritten) {
    const std::string text = R"(<!-- <Label/> --><ui:UXML xmlns:ui="engine.ui">
  <Style src="a.uss" />
  <ui:Stack name='row' >
    <ui:Label text="a > b &amp; c" style="color: red; left : 4px"/>
  </ui:Stack>
  <ui:Button text="GO"/>
</ui:UXML>
)";
    using Change = std::function<void(MarkupText&)>;
    const std::tuple<Change, std::string, std::string> cases[] = {
        {[](MarkupText& to) { to.SetAttribute(0, "name", "line"); }, "name='row'", "name='line'"},
        {[](MarkupText& to) { to.SetAttribute(2, "text", "\"1\" < 2"); }, "GO", "&quot;1&quot; &lt; 2"},
        {[](MarkupText& to) { to.SetAttribute(2, "class", "big"); }, "\"GO\"", "\"GO\" class=\"big\""},
        {[](MarkupText& to) { to.SetAttribute(0, "name", ""); }, " name='row'", ""},
        {[](MarkupText& to) { to.SetStyle(1, {{"left", "9px"}, {"top", "1px"}, {"color", ""}}); }, "color: red; left : 4px",
         "left: 9px; top: 1px;"},
        {[](MarkupText& to) { to.Remove(1); }, "    <ui:Label text=\"a > b &amp; c\" style=\"color: red; left : 4px\"/>\n",
         ""},
        {[](MarkupText& to) { to.Add("<Icon>\n</Icon>\n"); }, "</ui:UXML>", "  <Icon>\n  </Icon>\n</ui:UXML>"},
        {[](MarkupText& to) { to.UseSheet("a.uss"); }, "", ""},
        {[](MarkupText& to) { to.UseSheet("b.uss"); }, "engine.ui\">", "engine.ui\">\n  <ui:Style src=\"b.uss\" />"},
    };
    for (const auto& [change, from, to] : cases) {
        MarkupText changed(text);
        ASSERT_EQ(changed.Count(), 3);
        change(changed);
        std::string expected = text;
        if (!from.empty()) expected.replace(expected.find(from), from.size(), to);
        EXPECT_EQ(changed.Text(), expected);
    }
    EXPECT_EQ(MarkupText(text).Attribute(1, "text"), "a > b & c");
}

TEST(MarkupTextTest, AnEmptyDocumentTakesAFirstPiece) {
    for (const auto& [text, expected] : std::map<std::string, std::string>{
             {"", "<UXML>\n  <Style src=\"a.uss\" />\n  <Label/>\n</UXML>\n"},
             {"<UXML/>", "<UXML>\n  <Style src=\"a.uss\" />\n  <Label/>\n</UXML>"},
             {"<ui:UXML xmlns:ui=\"engine.ui\" />\n",
              "<ui:UXML xmlns:ui=\"engine.ui\">\n  <ui:Style src=\"a.uss\" />\n  <Label/>\n</ui:UXML>\n"}}) {
        MarkupText changed(text);
        changed.Add("<Label/>");
        changed.UseSheet("a.uss");
        EXPECT_EQ(changed.Text(), expected);
        EXPECT_EQ(changed.Count(), 1);
    }
}

struct UiPreviewTest : ScriptUiTest {
    static constexpr engine::Size kScreen{1600, 800};
    const std::string script = "Level/Mods/Hud.cs";

    static std::string TextsOf(const UiPreview& preview) {
        std::string all;
        for (const UiBinding& each : preview.content->bindings) all += TextOf(*each.element) + "|";
        return all;
    }
    void Await(UiPreview& preview) {
        while (!preview.IsReady()) Step(1);
    }
};

// Whatever an element is anchored to, it stays where it was put, and on other screens in the same corner.
TEST_F(UiPreviewTest, APieceLiesWhereItIsPut) {
    const engine::Rect wanted[] = {{0.1f, 0.1f, 0.1f, 0.2f}, {0.8f, 0.7f, 0.1f, 0.2f}, {0.45f, 0.4f, 0.1f, 0.2f}};
    for (const char* style : {"", "position: absolute; right: 20px; bottom: 5%; margin: 7px;", "align-self: flex-end;"})
        for (const engine::Rect& box : wanted) {
            TextMap files{
                {"hud.uxml", Uxml("<Label/><Stack style='width: 160px; height: 160px;" + std::string(style) + "'/>")}};
            UiPreview before({script, files}, "hud.uxml", kScreen);
            Await(before);
            MarkupText text(files["hud.uxml"]);
            text.SetStyle(1, before.Place(1, box));
            files["hud.uxml"] = text.Text();
            for (const int width : {1600, 1200}) {
                UiPreview after({script, files}, "hud.uxml", {width, 800});
                Await(after);
                const engine::Rect now = after.Boxes().at(1);
                const float middle = (now.x + now.width / 2) * float(width), was = (box.x + box.width / 2) * 1600;
                const float moved = was < 1600 / 3.f ? 0 : was > 1600 * 2 / 3.f ? 400 : 200;
                EXPECT_NEAR(middle, width == 1600 ? was : was - moved, 2) << text.Text();
                EXPECT_NEAR(now.y, box.y, 0.002) << text.Text();
            }
        }
}

TEST_F(UiPreviewTest, SamplesGiveWayToWhatTheScriptHas) {
    const TextMap files{{"hud.uxml", Uxml("<Label text='{lapsLeft} of {TimerText()}'/><Label text='{gone}' data-sample='7'/>"
                                          "<Slider binding-path='lapsLeft' high-value='9'/>")}};
    Play(files, "int lapsLeft = 3; string TimerText() => \"1:00\"; void OnModeStart() { }");
    UiPreview preview({Script()->path, files}, "hud.uxml", kScreen);
    EXPECT_EQ(TextsOf(preview), "Laps Left of Timer|7||");
    EXPECT_TRUE(preview.ShowLive(ModSession::Active().get()));
    EXPECT_EQ(TextsOf(preview), "3 of 1:00|7||");
    runtime->EndSession();
    EXPECT_FALSE(preview.ShowLive(ModSession::Active().get()));
}

// The page's requests arrive on another thread.
TEST_F(UiPreviewTest, OnlyASoundDocumentIsChanged) {
    Workspace workspace;
    workspace.Write("Level/Mods/Hud.cs", "");
    UiDesignerHost designer(workspace);
    const auto change = [&](const std::string& document, Json::Map what) {
        workspace.Write("Level/Mods/Hud/hud.uxml", document);
        what.Set("path", "Level/Mods/Hud/hud.uxml");
        const IdeRequest request = IdeRequest::Make("POST", "/api/ui/change", Json(std::move(what)).Serialize());
        auto reply = std::async(std::launch::async, [&] { return designer.Answer(request); });
        while (reply.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) Step(1);
        return reply.get().body;
    };
    const Json::Map remove{{"element", 0}, {"remove", true}};
    EXPECT_TRUE(change("<UXML><VisualElement><Label/></UXML>", remove).contains("\"error\""));
    EXPECT_TRUE(change("<UXML><Label/><Icon/></UXML>", remove).contains("<UXML><Icon/></UXML>"));
    EXPECT_TRUE(change("<UXML><Label/></UXML>", {{"element", 0}, {"attributes", Json::Map{{"style", "width: wide"}}}})
                    .contains("\"error\""));
    EXPECT_TRUE(change("", {{"add", "<Icon/>"}}).contains("<Icon/>"));
}

}  // namespace
}  // namespace game
