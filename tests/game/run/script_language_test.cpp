#include <gtest/gtest.h>

#include <fstream>

#include "engine/assets/files.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/profile.h"
#include "game/scripting/host/ui/view_content.h"
#include "game/scripting/ide/bundle/stamp.h"
#include "game/scripting/ide/guide.h"
#include "game/scripting/ide/language_service.h"
#include "game/scripting/ide/layout.h"
#include "tests/engine_test.h"

namespace game::Tests {
namespace {

// Tests the editor's answers to an author, with the game's own types.
struct ScriptLanguage : engine::EngineTest {
    struct Place {
        std::string text;
        int line, column;
    };
    static Place At(std::string text) {  // a '|' in the text marks the cursor
        const std::size_t at = text.find('|');
        text.erase(at, 1);
        const std::size_t lineStart = text.rfind('\n', at - 1) + 1;
        return {text, 1 + int(std::count(text.begin(), text.begin() + long(at), '\n')), int(at - lineStart) + 1};
    }
    std::string Completed(const std::string& source) const {
        const Place place = At(source);
        std::string labels;
        for (const Json& item : service.Complete(place.text, place.line, place.column))
            labels += item.AsMap()->GetString("label") + " ";
        return labels;
    }

    const LanguageService service{ScriptEnvironment::Loader()};
};

TEST_F(ScriptLanguage, CompletesWhatIsThere) {
    const std::pair<const char*, const char*> cases[]{
        {"void OnTick() { Trucks.Wre| }", ""},
        {"void OnTick() { Trucks.Hea| }", "Health Healthiest "},
        {"public SceneObject Hill;\nvoid OnTick() { Hill.SetA| }", "SetActive "},
        {"void OnTruckWrecked(SceneObject truck) { truck.trans| }", "transform "},
        {"void OnTick() { foreach (var truck in Trucks.All) truck.trans| }", "transform "},
        {"void OnTick() { foreach (var truck in Trucks.All) { tru| } }", "truck TruckInput Trucks true "},
        {"void A(int truck) { }\nvoid B() { truc| }", ""},
        {"void B() { var body = gameObject.GetComponent<Body>(); body.vel| }", "VelocityAt "},
        {"void B() { PlayerPrefs.SetI| }", "SetInt "},
        {"void B() { SceneObject.Fi| }", "Find FindWithTag FindObjectWithTag FindObjectsWithTag "},
        {"public SceneObject Hill;\nvoid B() { Hill.AddC| }", "AddComponent "},
        {"public SceneObject Hill;\nvoid B() { var lamp = Hill.AddComponent<Light>(); lamp.inten| }", "intensity "},
        {"void B() { Poi| }\npublic int Points = 3;", "Points "},
        {"void B() { new Vec3(0, 1, 0).normal| }", "normalised "},
        {"void B() { (1 + 2).| ", ""},
        {"void B() { Unknown.| ", ""},
    };
    for (const auto& [source, labels] : cases) {
        const std::string all = Completed(source);
        EXPECT_TRUE(*labels ? all.contains(labels) : all.empty() || !all.contains("truck ")) << source << "\n" << all;
    }
}

TEST_F(ScriptLanguage, OffersNoCallOnObjectsThatOnlyTheirTypeHas) {
    EXPECT_EQ(Completed("void B() { Trucks.Player.Fi| }"), "");
    EXPECT_FALSE(Completed("void B() { SceneObject.| }").contains("GetComponent"));
}

TEST_F(ScriptLanguage, TypesMayBeNestedWithoutEnd) {
    std::string type = "A";
    for (int i = 0; i < 50'000; i++) type.insert(0, "A<"), type += " >";
    EXPECT_TRUE(Completed("void B() { " + type + " deep = null; Trucks.Hea| }").contains("Health "));
}

TEST_F(ScriptLanguage, ExplainsNamesAndCalls) {
    const auto hover = [&](const char* source) {
        const Place place = At(source);
        return service.Hover(place.text, place.line, place.column).Serialize();
    };
    EXPECT_TRUE(hover("void A() { Trucks.Spe|ed(null); }").contains("Speed(SceneObject truck) : float"))
        << hover("void A() { Trucks.Spe|ed(null); }");
    EXPECT_TRUE(hover("void A(int laps) { laps|++; }").contains("(local) int laps"));
    EXPECT_TRUE(hover("void A() { whi|le (true) {} }").contains("*keyword*"));
    EXPECT_EQ(hover("void A() {  |  }"), "null");
    EXPECT_TRUE(hover("void A(SceneObject o) { o.SendMess|age(\"B\"); }").contains("SendMessage(string) : void"))
        << hover("void A(SceneObject o) { o.SendMess|age(\"B\"); }");
    EXPECT_TRUE(hover("void A() { SceneObject.Fi|nd(\"B\"); }").contains("Find(string) : SceneObject"))
        << hover("void A() { SceneObject.Fi|nd(\"B\"); }");
    const Place sent = At("void A(SceneObject o) { o.SendMessage(|\"B\"); }");
    const std::string parameters = service.SignatureHelp(sent.text, sent.line, sent.column).Serialize();
    EXPECT_TRUE(parameters.contains("\"parameters\":[{\"label\":\"string\"}]")) << parameters;

    const Place place = At("void A() { Match.AddPoints(Trucks.Nearest(null, null), |); }");
    const Json help = service.SignatureHelp(place.text, place.line, place.column);
    ASSERT_TRUE(help.AsMap());
    EXPECT_EQ(help.AsMap()->GetInt("activeParameter"), 1);
    EXPECT_TRUE(help.Serialize().contains("AddPoints(SceneObject truck, int points) : void"));
}

TEST_F(ScriptLanguage, MarksErrorsWhereTheyAre) {
    struct Case {
        const char *path, *text;
        int line;
        const char* message;
    } const cases[]{
        {"Level/Modes/A.cs", "int a = 1;\nvoid B() { Trucks.Sped(null); }", 2, "Sped"},
        {"Level/Modes/A.cs", "void B() { object x = new Foo(); }", 1, "Foo"},
        {"Level/Modes/A.cs", "void B() { var x = Hud.Baner; }", 1, "Hud. It has: "},
        {"Level/Modes/A.cs", "void B() {\n int n = Trucks.All.Length; }", 2, "has no 'Length'. It has: Count"},
        {"Level/Modes/A.cs", "public SceneObject Gate;\nvoid B() { Gate.transform.Rotat(Vec3.up); }", 2, "Rotat"},
        {"Level/Modes/A.cs", "void B() { Trucks.Player.Find(\"Gate\"); }", 1, "Write SceneObject.Find(...)"},
        {"Level/Modes/A.cs", "public SceneObject Gate;\nvoid B() { Gate.transform.position.y = 3; }", 2, "of 'position'"},
        {"Level/Modes/A.cs", "public SceneObject Gate;\nvoid B() { Gate.GetComponent<Body>().mass = 2; }", 0, ""},
        {"Level/Modes/A.cs", "void B() { Trucks.All.Contains(); }", 1, "Available overloads:"},
        {"Level/Modes/A.cs", "int a;\nvoid B() {\n", 2, "has no '}'"},
        {"Level/Modes/A.cs", "\npublic Vec3 Place;", 2, "must be"},
        {"Level/Modes/A.cs", "public Colour Paint = new Colour(1, 0, 0);\nvoid OnTick() { }", 0, ""},
        {"Level/Modes/A.cs", "using System;\nvoid OnTick() { }", 1, "need no 'using'"},
        {"Level/Modes/A.cs", "string a;\nvoid B() { string b = a ?? \"\"; }", 2, "write a != null ? a : b"},
        {"Level/Modes/A/hud.uxml", "<ui:UXML>", 1, ""},
        {"notes.MD", "void", 0, ""},
    };
    for (const Case& each : cases) {
        const Json::List found = service.DiagnosticsOf(each.path, each.text);
        ASSERT_EQ(found.empty(), each.line == 0) << each.text << Json(found).Serialize();
        if (each.line == 0) continue;
        EXPECT_EQ(found[0].AsMap()->GetInt("line"), each.line) << Json(found).Serialize();
        EXPECT_TRUE(found[0].AsMap()->GetString("message").contains(each.message)) << Json(found).Serialize();
    }
}

TEST_F(ScriptLanguage, MarksNothingInNewFiles) {
    for (const IdeFileRole& role : IdeFileRole::Defaults())
        EXPECT_EQ(Json(service.DiagnosticsOf("Level/Mods/A/hud" + role.extension, role.starter)).Serialize(), "[]");
}

struct ScriptDocs : engine::EngineTest {
    ScriptDocs() : EngineTest({.content = {"content"}, .pictures = false}) {}
};

TEST_F(ScriptDocs, OnlySlipsAreMarked) {
    const ScriptingProfile profile = KrbScriptingProfile::Create();
    const LanguageService service(profile.loader, profile.eventCatalog);
    const std::pair<const char*, const char*> cases[]{
        {"void Update() { flaot x = 3; }", "did you mean 'float'"},
        {"SceneObjct gate;", "did you mean 'SceneObject'"},
        {"void A() { try { } catch (Foo e) { } }", "There is no type 'Foo'"},
        {"void OnModeStrt() { }", "did you mean OnModeStart"},
        {"void OnTruckHit() { }", "OnTruckHit(SceneObject truck"},
        {"void Update() { int lead = Trucks.Player; }", "'lead' must be a number"},
        {"void Update() { string s = 5; float f = 5; string t = \"a\" + f; }", "'s' must be a text"},
        {"void OnGo() { Match.After(1, \"OnGoes\"); } void OnGoes() { }", ""},
    };
    for (const auto& [source, message] : cases) {
        const std::string found = Json(service.DiagnosticsOf("Level/Modes/A.cs", source)).Serialize();
        EXPECT_TRUE(*message ? found.contains(message) : found == "[]") << source << found;
    }
    for (const auto& file : std::filesystem::recursive_directory_iterator("content/ScriptTemplates"))
        if (const std::string name = file.path().filename(); name.ends_with(".txt") && name.find('.') == name.rfind('.')) {
            const std::string text(engine::AsText(*engine::Files::Read(file.path())));
            EXPECT_EQ(Json(service.DiagnosticsOf("Level/Modes/A.cs", text)).Serialize(), "[]") << name;
        }
}

TEST_F(ScriptDocs, DescribeWhatIsThere) {
    const ScriptingProfile profile = KrbScriptingProfile::Create();
    std::set<std::string> known;
    for (const ScriptApiType& type : profile.BuildApiReference()) {
        known.insert(type.name);
        for (const ScriptApiMember& member : type.members) known.insert(type.name + "." + member.name);
    }
    EXPECT_GT(profile.apiReferenceDescriptions.size(), 100u);
    for (const auto& [name, text] : profile.apiReferenceDescriptions) EXPECT_TRUE(known.contains(name)) << name;
    ScriptApiDigestInput modes = profile.ToDigestInput("mode");
    modes.maxChars = 0;
    EXPECT_TRUE(ScriptApiDigest::Build(modes).contains("## Demolition Derby"));
}

// A service that offers scripts without a running game accepts this manifest, except for the rules of each kind of script.
// These are longer than it allows, since the assistant needs all of them.
TEST_F(ScriptDocs, FitIntoTheManifest) {
    const ScriptingProfile profile = KrbScriptingProfile::Create();
    const ScriptBundleStamp stamp = ScriptBundleStamp::Of(profile, "1");
    ScriptBundleManifest manifest{.gameId = "krb", .bundleId = stamp.bundleId, .gameVersion = stamp.gameVersion};
    manifest.scriptConfig = profile.ToBundleConfig();
    for (ScriptBundleKind& each : *manifest.scriptConfig.ai->kinds) each.contract.clear();
    EXPECT_EQ(manifest.Problem(), std::nullopt);
    const std::string text = manifest.ToJson();
    EXPECT_EQ(ScriptBundleManifest::Parse(text).ToJson(), text);
}

TEST_F(ScriptDocs, ChaptersOfTheGuideAreFilledIn) {
    const TextMap values = {{"engine-api-scope", "a\n\n"}, {"level-object", "<<log>>"}, {"spawn", "Put"},
                            {"catalog", "shed"},           {"saved-values", "notes"},   {"log", "Say"},
                            {"engine-api-restore", "b"},   {"engine-api-denied", "c"}};
    const std::string text = ScriptGuide::Expand("<<log>>\r\n<!-- vyr:guide engine-api -->\n ## End", values);
    EXPECT_TRUE(text.starts_with("<<log>>\n## ") && text.ends_with("\n ## End")) << text;
    EXPECT_TRUE(text.contains("copies a <<log>>, as Put does")) << text;

    const auto refusal = [&](std::string_view markdown) {
        try {
            return ScriptGuide::Expand(markdown, values);
        } catch (const engine::ArgumentError& error) {
            return std::string(error.what());
        }
    };
    EXPECT_EQ(refusal("<!-- vyr:guide cooking -->\n"), "No guide section cooking");
    EXPECT_EQ(refusal("<!-- vyr:guide limits -->\n"), "No value for guide slot limit-shown");
}

// GameModes.md is for those who read it without the editor.
TEST_F(ScriptDocs, ThePageToReadIsTheGuide) {
    const std::string file = "content/ScriptDocs/GameModes.md";
    const std::string page =
        "<!-- Made from the chapters in Guide/: change them, then run\n"
        "GRAVELMAW_GUIDE=write ./test ThePageToReadIsTheGuide -->\n" +
        KrbScriptingProfile::Create().guide;
    if (std::getenv("GRAVELMAW_GUIDE")) std::ofstream(file) << page;
    EXPECT_EQ(engine::AsText(*engine::Files::Read(file)), page);
}

// Authors copy these out of the guide.
TEST_F(ScriptDocs, DocumentsAndSheetsInTheGuideAreSound) {
    const std::string guide = KrbScriptingProfile::Create().guide;
    const auto examples = [&](std::string_view kind) {
        std::vector<std::string> all;
        for (std::size_t at = 0; (at = guide.find(kind, at)) != guide.npos; at += kind.size())
            all.push_back(guide.substr(at + kind.size(), guide.find("```", at + 3) - at - kind.size()));
        return all;
    };
    const std::vector<std::string> documents = examples("```xml\n"), sheets = examples("```css\n");
    ASSERT_EQ(documents.size(), 1u);
    ASSERT_EQ(sheets.size(), 2u);
    for (const std::string& sheet : sheets)
        for (const UiDiagnostic& each : UiMarkup::CheckUss(sheet, "hud.uss")) ADD_FAILURE() << each.ToString();

    const std::string logo = "<svg viewBox='0 0 8 8'><rect width='8' height='8'/></svg>";
    const TextMap files{{"hud.uxml", documents[0]}, {"hud.uss", sheets[0]}, {"assets/logo.svg", logo}};
    const auto content = ViewContent::Build({"Level/Modes/A.cs", files}, "hud.uxml", {}, {});
    EXPECT_TRUE(content) << content.error().ToString();
}

// The first thing that an author reads must say what to do, and stand where that is.
TEST_F(ScriptDocs, TheUsualMistakesAreToldWhereTheyAre) {
    const ScriptingProfile profile = KrbScriptingProfile::Create();
    const LanguageService service(profile.loader, profile.eventCatalog);
    const auto method = [](std::string body) { return "void OnSecond() {\n" + body + "\n}\n\nvoid OnModeEnd() {\n}\n"; };
    struct Case {
        std::string source;
        int line;
        const char* message;
    } const cases[]{
        {method("Hud.Banner(\"http://a\") // b\n\n    Hud.Banner(\"c\");"), 2, "Expected ';'"},
        {"int laps = 3\nint score;", 1, "Expected ';'"},
        {method("    if (Match.RoundCount > 1) {\n        Hud.Banner(\"a\");"), 2, "The '{' in this line has no '}'"},
        {"void OnSecond() {\n    Hud.Banner(\"a\");\n\nvoid OnModeEnd() {\n}\n", 1, "The '{' in this line has no '}'"},
        {method("    if (true) {\n    }\n    }\n    Hud.Banner(\"a\");"), 4, "The '}' in this line has no '{'"},
        {method("Hud.Banner(\"a\");\n}"), 4, "The '}' in this line has no '{'"},
        {"void OnSecond()\n    Hud.Banner(\"a\");\n}", 1, "Expected method body"},
        {method("Hud.Banner(\"a);"), 2, "Unterminated string literal: the '\"' at its end is missing"},
        {method("Hud.Banner('abc');"), 2, "a text stands in double quotes"},
        {method("Hud.Banner(\"a\";"), 2, "Expected ')'"},
        {method("Hud.Banner(\"a\"\n    int n = 1;"), 2, "Expected ')'"},
        {method("Hud.Baner(\"a\");"), 2, "Banner"},
        {method("hud.Banner(\"a\");"), 2, "did you mean 'Hud'"},
        {method("Scor(1);\n}\nvoid Score(int n) {"), 2, "did you mean 'Score'"},
        {method("int laps = \"three\";"), 2, "must be a number"},
        {method("int laps = 1;\n    if (laps = 2) Hud.Banner(\"a\");"), 3, "to compare, write '=='"},
        {method("int sum;\n    sum += 2;"), 2, "'sum' has no value"},
        {method("if (Match.RoundCount > 1);\n    Hud.Banner(\"a\");"), 2, "This ';' ends the 'if'"},
        {"int Twice(int n) {\n    n = n * 2;\n}", 1, "its 'return' is missing"},
        {method("return 5;"), 2, "can't return a value"},
        {"var score = 0;", 1, "begin with their type"},
        {"Hud.Banner(\"a\");", 1, "Outside of methods"},
        {"viod OnSecond() { }", 1, "did you mean 'void'"},
        {method("Hud.Banner();"), 2, "Banner("},
        {method("else Hud.Banner(\"a\");"), 2, "Unexpected 'else'"},
        {method("for (int i = 0, i < 3, i++) Hud.Banner(\"a\");"), 2, "Expected ';'"},
        {method("Hud.Banner(a\");"), 2, "Unterminated string"},
        {method("foreach (truck in Trucks.All) { }"), 2, "foreach (var"},
        {method("bool on = True;"), 2, "did you mean 'true'"},
        {method("laps++;"), 2, "Undefined identifier 'laps'"},
        {method("new Vec3(1, 2;"), 2, "Expected ')'"},
        {"int n;\n/* a\nvoid OnSecond() {\n}\n", 2, "The comment that begins in this line"},
        {"int n; void OnSecond() {\n/* a\n}\n", 2, "The comment that begins in this line"},
        {"void OnSecond { }", 1, "write OnSecond()"},
        {"void onSecond() { }", 1, "did you mean OnSecond"},
        {method("int n = ;"), 2, "Unexpected ';'"},
        {method("int n =\n"), 2, "Unexpected '}'"},
    };
    for (const Case& each : cases) {
        const Json::List found = service.DiagnosticsOf("Level/Modes/A.cs", each.source);
        ASSERT_FALSE(found.empty()) << each.source;
        EXPECT_EQ(found[0].AsMap()->GetInt("line"), each.line) << each.source << Json(found).Serialize();
        EXPECT_TRUE(found[0].AsMap()->GetString("message").contains(each.message)) << each.source << Json(found).Serialize();
    }
}

// Adds all widgets one after the other, as an author might.
TEST_F(ScriptDocs, TheWidgetsGoTogether) {
    std::string uxml, uss, source = "void OnModeStart() { UI.Show(\"hud\"); }\n";
    const std::vector<IdeUiWidget> widgets = KrbScriptingProfile::Create().layout->ui->widgets;
    EXPECT_EQ(widgets.size(), 6u);
    for (const IdeUiWidget& each : widgets) uxml += each.uxml, uss += each.uss, source += each.cs;
    EXPECT_EQ(ScriptEnvironment::Loader().Errors(source, "all", true), std::vector<std::string>());
    const TextMap files{{"hud.uxml", "<UXML><Style src='hud.uss'/>" + uxml + "</UXML>"}, {"hud.uss", uss}};
    const auto content = ViewContent::Build({"Level/Modes/A.cs", files}, "hud.uxml", {}, {});
    EXPECT_TRUE(content) << content.error().ToString();
}

}  // namespace
}  // namespace game::Tests
