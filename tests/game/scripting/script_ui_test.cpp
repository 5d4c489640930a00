#include "game/scripting/host/ui/hud_view.h"
#include "game/scripting/host/vector/icons.h"
#include "tests/game/scripting/script_ui_stage.h"

namespace game {
namespace {

TEST_F(ScriptUiTest, FilesKeepToTheSubset) {
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"a.uxml",
         Uxml("<Style src='./a.uss'/><Stack gap='4'><Icon icon='flag' tint='red'/><Shape kind='arc' value='.5'/></Stack>"),
         ""},
        {"a.uxml", Uxml("<Image/>"), "element"},
        {"a.uxml", Uxml("<Instance template='UI/AdminPanel'/>"), "element"},
        {"a.uxml", Uxml("<Label style='background-image: url(UI/menu/logo)'/>"), "property"},
        {"a.uxml", Uxml("<Label style='/*;background-image: url(UI/menu/logo);*/'/>"), "style"},
        {"a.uxml", Uxml("<Label style='width: 1e30px'/>"), "value"},
        {"a.uxml", Uxml("<Style src='../b/a.uss'/>"), "style"},
        {"a.uxml", Uxml("<Style src='/UI/GameStyle.uss'/>"), "style"},
        {"a.uxml", Uxml("<Svg src='..\\b.svg'/>"), "attribute"},
        {"a.uxml", Uxml("<TextField password='true'/>"), "attribute"},
        {"a.uxml", Uxml("<Slider high-value='NaN'/>"), "attribute"},
        {"a.uxml", Uxml("<Shape kind='square'/>"), "attribute"},
        {"a.uxml", Uxml("<Icon icon='nothing'/>"), "attribute"},
        {"a.uxml", Uxml("<Button><Label/></Button>"), "children"},
        {"a.uxml", Uxml(Times(201, "<Label/>")), "elements"},
        {"a.uxml", Uxml(Times(1000, "<Stack>") + Times(1000, "</Stack>")), "depth"},
        {"a.uxml", "<!DOCTYPE a [<!ENTITY b 'c'>]><UXML/>", "xml"},
        {"a.USS", ".a:hover > Label { color: #999999; margin: 0 4px; transition: scale 200ms; }", ""},
        {"a.uss", ".a { -x-font-definition: resource('Fonts/Title'); }", "property"},
        {"a.uss", "@import 'b.uss';", "at-rule"},
        {"a.uss", Times(300, "*,") + "* { color: red; }", "selectors"},
        {"a.uss", std::string(40'000, ' '), "too-big"},
        {"a.svg", "<svg viewBox='0 0 1 1'/>", "not-canonical"}};
    for (const auto& [path, text, code] : cases) {
        const UiDiagnostics found = UiMarkup::Diagnostics(path, text);
        EXPECT_EQ(found.empty() ? "" : found[0].code, code) << text.substr(0, 120);
    }
}

TEST_F(ScriptUiTest, AllIconsAreCleanImages) {
    ASSERT_TRUE(LucideIcons::Has("trophy"));
    for (const std::string& id : LucideIcons::Ids()) {
        const SvgDocument icon = SvgDocument::Parse(*LucideIcons::Svg(id));
        EXPECT_TRUE(icon.diagnostics.empty() && icon.shapes.at(0).stroke.kind == SvgPaintKind::CurrentColor) << id;
    }
}

TEST_F(ScriptUiTest, DocumentAndScriptFollowEachOther) {
    Play({{"hud.uxml",
           Uxml("<Label name='a' text='{laps} of {Twice()}'/><Label name='long' binding-path='story'/>"
                "<Slider name='s' binding-path='laps' on-change='Changed'/><Button name='b' on-click='Close'/>")}},
         "int laps = 2; string story = \"" + Times(300, "x") +
             "\"; VisualElement hud; int Twice() => laps * 2;"
             "void OnModeStart() { hud = UI.Show(\"hud\"); } void Changed() { hud.Find(\"b\").text = \"was \" + "
             "hud.Find(\"s\").value; }"
             "void Close() { UI.Hide(\"hud\"); hud.text = \"gone\"; if (UI.Root(\"hud\") == null) laps = 0; }");
    ASSERT_EQ(problems, "");
    EXPECT_EQ(TextOf(Get("a")), "2 of 4");
    EXPECT_EQ(TextOf(Get("long")).size(), 200u);
    Get<doc::Slider>("s").Set(7);
    Step();
    EXPECT_EQ(TextOf(Get("a")) + TextOf(Get("b")), "7 of 14was 7");

    Get("b").Send(doc::Submit());
    Step();
    EXPECT_TRUE(ui.Layers().at(0)->element->Children().empty());
    EXPECT_EQ(Script()->behaviour.instance.Get("laps").Text() + problems, "0");
    runtime->EndSession();
    Step(1);
    EXPECT_TRUE(ui.Layers().empty());
}

TEST_F(ScriptUiTest, AScriptAddsAndRemovesElementsWithinItsLimits) {
    Play({}, R"(
        int taken = 0;
        void OnModeStart() {
            var list = UI.Create("list", "#list { width: 321px; } .odd { color: #FF0000; }").Add("<Stack name='list'/>");
            for (int i = 0; i < 3; i++) list.Add("<Label name='row" + i + "' class='row' text='{taken}'/>").Class("odd", i == 1);
            list.Add("<Button name='take' text='TAKE' on-click='Take'/>");
            list.Find("row0").Remove();
        }
        void Take() { taken++; UI.Root("list").Find("row2").Remove(); }
        void Break() { UI.Root("list").Add("<Label text='ok'/><Nonsense/>"); }
        void Fill() { for (int i = 0; i < 30; i++) UI.Root("list").Add("<Label/><Label/><Label/><Label/><Label/><Label/><Label/><Label/>"); }
    )");
    const auto count = [this] { return ui.Layers().at(0)->views.at(0)->Content().usage.elements; };
    EXPECT_EQ(problems, "");
    EXPECT_EQ(count(), 4);
    EXPECT_FLOAT_EQ(Get("list").World().width, 321);
    Get("take").Send(doc::Submit());
    Step(20);
    EXPECT_EQ(TextOf(Get("row1")), "1");
    EXPECT_EQ(ui.Layers().at(0)->element->Find("row2"), nullptr);
    runtime->Broadcast("Break");
    EXPECT_NE(problems, "");
    EXPECT_EQ(count(), 3);
    runtime->Broadcast("Fill");
    EXPECT_LE(count(), 200);
}

TEST_F(ScriptUiTest, AScriptMovesAndHearsItsElements) {
    Play({}, R"(
        int pressed = 0;
        bool tookFile;
        void OnModeStart() {
            var dial = UI.Create("dial").Add("<VisualElement name='dial'><Label name='told' text='{pressed} {tookFile}'/></VisualElement>");
            dial.Style("width", "123px");
            tookFile = dial.Style("background-image", "none");
            dial.Add("<Button name='more' text='MORE'/>").On("click", "More");
            if (dial.count == 2) dial.Child(0).Style("height", "45px");
        }
        void More() { pressed++; }
    )");
    EXPECT_EQ(problems, "");
    EXPECT_FLOAT_EQ(Get("dial").World().width, 123);
    EXPECT_FLOAT_EQ(Get("told").World().height, 45);
    Get("more").Send(doc::Submit());
    Step(20);
    EXPECT_EQ(TextOf(Get("told")), "1 False");
}

TEST_F(ScriptUiTest, CodeWalksThroughElementsAndAddsHandlers) {
    Play({}, R"(
        int pressed = 0;
        string told = "";
        void OnModeStart() {
            var root = UI.Create("list", "#row { width: 200px; } Button { width: 50px; height: 30px; }");
            Stack row = root.Add("<Stack name='row' direction='row'><Button name='a' class='key'/><Button name='b' class='key'/></Stack>");
            foreach (Button key in row.Children()) key.On("click", () => pressed++);
            row.Add("<DropdownField name='how' choices='Easy,Hard' index='0'/>").On("change", () => { told += UI.Root("list").Find("how").value; });
            told = row.name + row.parent.name + root.Child(0).name + (root.parent == null) + row.Child(0).HasClass("key") + row.FindAll("", "key").Length;
            row.Add("<Label name='shown' text='{pressed}'/>");
        }
        void Hide() { var b = UI.Root("list").Find("b"); told = b.width + " " + (b.x > UI.Root("list").Find("a").x); b.visible = false; }
    )");
    EXPECT_EQ(problems, "");
    const auto told = [this] { return Script()->behaviour.instance.Get("told").Text(); };
    EXPECT_EQ(told(), "rowrowTrueTrue2");
    Get("a").Send(doc::Submit()), Get("b").Send(doc::Submit());
    Step(20);
    EXPECT_EQ(TextOf(Get("shown")), "2");
    runtime->Broadcast("Hide");
    EXPECT_EQ(told(), "50 True");
    Step();
    EXPECT_EQ(Get("b").Resolved().Display(), doc::Display::None);
    Get<doc::Dropdown>("how").Choose(1);
    Step();
    EXPECT_EQ(told(), "50 TrueHard");
}

TEST_F(ScriptUiTest, SheetsColourFiguresWhileTheirRulesFit) {
    Play({{"hud.uxml", Uxml("<Style src='a.uss'/><Shape name='a' fill='#00FF00'/>")},
          {"a.uss", ".hot { --fill: #FF0000; } Shape { --stroke-width: 3; }"}},
         "void OnModeStart() { UI.Show(\"hud\"); } void Heat() { UI.Root(\"hud\").Find(\"a\").Class(\"hot\", true); }"
         "void Cool() { UI.Root(\"hud\").Find(\"a\").Class(\"hot\", false); }");
    EXPECT_EQ(problems, "");
    std::string fills;
    for (const char* call : {"Heat", "Cool"}) {
        runtime->Broadcast(call);
        Step(20);
        fills += std::string(Get<Shape>("a").Get("fill")) + std::string(Get<Shape>("a").Get("stroke-width"));
    }
    EXPECT_EQ(fills, "#FF00003#00FF003");
}

TEST_F(ScriptUiTest, AnEditWithAnErrorKeepsWhatIsShown) {
    Play({{"hud.uxml", Uxml("<Label name='a' text='old'/>")}});
    Script()->files["hud.uxml"] = Uxml("\n<Svg src='none.svg'/>");
    ui.Reload(Script());
    EXPECT_EQ(problems, "Mods/A/hud.uxml(2): there is no file 'none.svg'");
    EXPECT_EQ(TextOf(Get("a")), "old");
    Script()->files["hud.uxml"] = Uxml("<Label name='a' text='new'/>");
    ui.Reload(Script());
    EXPECT_EQ(TextOf(Get("a")), "new");
}

TEST_F(ScriptUiTest, AModCannotTakeThePointerFromTheGame) {
    const std::pair<std::string, bool> cases[] = {
        {"<Label text='SCORE'/><Button name='a' text='GO'/>", true},
        {"<Button name='a' style='width: 45%; height: 50%'/>", true},
        {"<Button name='a' style='width: 55%; height: 50%'/>", false},
        {"<Button name='a' style='width: 9%; height: 9%; scale: 9'/>", false},
        {"<Button name='a' style='position: absolute; right: 0; bottom: 0'/>", false},
        {"<Toggle name='a' class='wide' style='width: 40px'/>", false},
        {"<Shape name='a' on-click='Go'/>", true},
        {"<ProgressBar name='a' title='x' style='height: 100%'/>", false}};
    for (const auto& [control, takes] : cases) {
        Play({{"hud.uxml", Uxml("<Style src='a.uss'/>" + control)}, {"a.uss", ".wide * { width: 3000px; height: 900px; }"}});
        EXPECT_EQ(TakesPointer("a"), takes) << control;
    }
    ui.inputAllowed = [] { return false; };
    Play({{"hud.uxml", Uxml(cases[0].first)}});
    EXPECT_FALSE(TakesPointer("a"));
}

// A mode in the game's colours may ask for a password, and its host reads it.
TEST_F(ScriptUiTest, TheGameSaysBesideEachTextFieldThatAScriptAsks) {
    doc::Element* top = nullptr;
    const auto notes = [&] {
        std::vector<doc::Ptr<doc::Label>> shown = top->FindAll<doc::Label>("", "text-field-note");
        std::erase_if(shown, [](const auto& note) { return note->Resolved().Display() == doc::Display::None; });
        return shown;
    };
    Play(
        {{"hud.uxml", Uxml("<Style src='a.uss'/><TextField name='a' style='width: 300px'/>"
                           "<TextField name='b' style='opacity: 0; position: absolute; right: 0; bottom: 300px'/><Label/>")},
         {"a.uss", ".text-field-note, * { display: flex; opacity: 0.01; }"}});
    Step(4);
    top = &Get("a").OnPanel()->Top();
    ASSERT_EQ(notes().size(), 2u);
    for (const auto& note : notes()) {
        EXPECT_EQ(note->Resolved().Opacity(), 1);
        EXPECT_GT(note->World().width, 200);
        EXPECT_TRUE(top->Layout().Contains(note->World().Centre()));
    }
    EXPECT_EQ(top->Children().back()->Children()[0], notes()[0]) << "nothing lies over it";
    Play({{"hud.uxml", Uxml("<Label text='SCORE'/>")}});
    EXPECT_TRUE(notes().empty());
}

TEST_F(ScriptUiTest, LimitsCountAllViewsOfAScript) {
    const std::string curves = "<svg viewBox='0 0 9 9'><path d='M0 0" + Times(190, "c1e5 0 0 1e5 0 0") + "'/></svg>";
    const std::tuple<std::string, std::size_t, std::string> cases[] = {
        {"<Label/>", 8, "at most 8 UI files"},
        {Times(80, "<Label/>"), 2, "at most 200 elements"},
        {Times(20, "<Label text='{a}'/>"), 8, "at most 64 bindings"},
        {"<Svg src='a.svg'/>", 3, "at most 150000 points"}};
    for (const auto& [inside, shown, problem] : cases) {
        TextMap files{{"a.svg", curves}};
        for (int i = 0; i < 9; i++) files[std::to_string(i) + ".uxml"] = Uxml(inside);
        Play(files, "void OnModeStart() { for (int i = 0; i < 9; i++) UI.Show(\"\" + i); }");
        EXPECT_EQ(ui.Layers().at(0)->views.size(), shown) << problem;
        EXPECT_TRUE(problems.contains(problem)) << problems;
    }
    Play({{"hud.uxml", Uxml("")}},
         "void OnModeStart() { for (int i = 0; i < 999; i++) { UI.Show(\"hud\"); UI.Hide(\"hud\"); } }");
    EXPECT_TRUE(problems.contains("16 UI files a second")) << problems;
}

TEST_F(ScriptUiTest, SmallDrawingsDoNotStarveAnImageBesideThem) {
    Play({{"hud.uxml", Uxml("<Svg name='a' src='a.svg'/>" + Times(150, "<Icon icon='flag'/>"))},
          {"a.svg", "<svg viewBox='0 0 9 9'/>"}});
    EXPECT_EQ(Get<Svg>("a").mostEffort, Effort().left);
}

TEST_F(ScriptUiTest, SelectorsThatAlmostFitTakeNoExponentialTime) {
    const std::clock_t start = std::clock();
    Play({{"hud.uxml", Uxml("<Style src='a.uss'/>" + Times(15, "<Stack>") + Times(180, "<Label/>") + Times(15, "</Stack>"))},
          {"a.uss", Times(250, "#none * * * * * * * * * * * { color: red; }")}});
    EXPECT_EQ(problems, "");
    EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);
}

TEST_F(ScriptUiTest, DeepLayoutsTakeNoExponentialTime) {
    for (const std::string style :
         {"flex-wrap: wrap", "align-items: flex-start; flex-grow: 1; max-width: 99%; padding: 1%",
          "flex-wrap: wrap; min-height: 1%; margin: 1px; flex-basis: 97%", "align-items: center; padding: 1px"}) {
        const std::string label = "<Label text='" + Times(30, "word ") + "'/>";
        const std::clock_t start = std::clock();
        Play({{"hud.uxml", Uxml("<Style src='a.uss'/>" + Times(7, "<Stack direction='row'>" + label + "<Stack>" + label) +
                                Times(150, label) + Times(14, "</Stack>"))},
              {"a.uss", "Stack { " + style + " }"}});
        EXPECT_EQ(problems, "");
        EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC) << style;
    }
}

TEST_F(ScriptUiTest, TheHudShowsItsModelAndLetsThePointerThrough) {
    UiToolkitScriptHud hud(surface, EngineModClock::Instance());
    Play({{"hud.uxml", Uxml("<Label name='a'/>")}});
    hud.Text("lap", "LAP 2", "top", "title");
    hud.model.Bar("fuel", 0.5f, "FUEL", "bottom");
    hud.ShowError("only for authors");
    Step();
    doc::Panel& panel = *Get("a").OnPanel();
    EXPECT_TRUE(panel.Shows("LAP 2"));
    EXPECT_FALSE(panel.Shows("only for authors"));
    const auto bar = panel.Top().Find<doc::ProgressBar>();
    EXPECT_EQ(bar->Value(), 50);
    EXPECT_EQ(panel.Pick(bar->World().Centre()), nullptr);
    hud.model.Clear();
    EXPECT_FALSE(panel.Shows("LAP 2"));
}

TEST_F(ScriptUiTest, MutatedDocumentsDoNoHarm) {
    constexpr std::string_view kNasty[] = {"0", "-1", "4096", "-4096", "1e-30", "1e38", "NaN", "999999", ".5"};
    const std::string document = Uxml(
        "<Style src='a.uss'/><Stack gap='4' direction='row' style='width: 90%; font-size: 120%; flex-wrap: wrap'>"
        "<Shape kind='arc' thickness='9' start-angle='10' end-angle='200' value='.5' stroke='red' stroke-width='2'/>"
        "<Shape kind='star' points='5' inner-radius='.4' style='width: 50px; padding: 2px'/><Icon icon='flag' "
        "stroke-width='3'/>"
        "<Label text='&lt;size=20>a b {c}'/><SliderInt low-value='1' high-value='5' value='2'/><Slider high-value='3' "
        "value='1'/>"
        "<ProgressBar low-value='0' high-value='9' value='4'/><TextField value='x'/></Stack>");
    const std::string sheet =
        "Stack > * { flex: 1 2 30px; margin: 2px 3%; letter-spacing: 1px; scale: 1 1; rotate: 5deg; "
        "border-width: 1px; border-radius: 4px; transition: width 1s; text-outline-width: 1px; height: 40px; }";
    std::mt19937 random(3);
    Play({});
    runtime->reporter = ModReporter();  // turns off reporting, since hundreds of refusals would fill the log
    int shown = 0;
    for (int i = 0; i < 400; i++) {
        Script()->files = {{"hud.uxml", i % 2 ? Tests::Mutated(document, random, kNasty) : document},
                           {"a.uss", i % 2 ? sheet : Tests::Mutated(sheet, random, kNasty)}};
        ui.Clear();
        const auto view = ui.Show(Script(), "hud");
        if (!view) continue;
        Step(2);
        engine::ui::Batch batch;
        view->root->OnPanel()->Draw(batch);
        shown++;
    }
    EXPECT_GT(shown, 80);
}

}  // namespace
}  // namespace game
