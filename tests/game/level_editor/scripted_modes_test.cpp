#include "engine/assets/files.h"
#include "engine/physics/physics.h"
#include "engine/types/member.h"
#include "engine/ui/doc/document.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/input/touch_input.h"
#include "game/editor/inspector/inspector_dock.h"
#include "game/editor/play_mode.h"
#include "game/framework/localization/language.h"
#include "game/modes/editor/play_mode_button_helper.h"
#include "game/modes/levels/game_mode_community_play.h"
#include "game/modes/levels/scripted/game_mode_picker_dialog.h"
#include "game/modes/levels/scripted/script_commands.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/modes/levels/scripted/scripted_runner.h"
#include "game/modes/levels/simple_runners.h"
#include "game/online/levels/community_game_mode.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/game_ui.h"
#include "game/run/scripts/level_references.h"
#include "game/run/scripts/match.h"
#include "game/run/scripts/template_store.h"
#include "game/run/scripts/trucks.h"
#include "game/run/scripts/world.h"
#include "game/shell/pause_menu.h"
#include "tests/engine/core/logged.h"
#include "tests/game/level_editor/editor_fixture.h"

namespace game {
namespace {

using Phase = Run::Phase;

class ScriptedModesTest : public EditorTest {
protected:
    void SetUp() override {
        EditorTest::SetUp();
        Open(Template("Empty Field"));
    }

    template <class T> static T& The() { return *Find::First<T>(Inactive::Include); }
    static ScriptedModeData& Data() { return The<ScriptedModeData>(); }
    static std::string Add(std::string source, int aiTrucks = 0) {
        ScriptEntry entry;
        entry.name = "Test", entry.source = std::move(source), entry.aiTrucks = aiTrucks;
        return Data().AddEntry(false, entry);
    }
    static void Play(const std::string& id) {
        ASSERT_EQ(Data().StartTest(id), std::nullopt);
        if (auto* flight = Find::First<CameraFlight>()) flight->Complete();
        Run(0.3);
    }
    static void Leave() { RuntimeEditorPlayMode::ExitPlayMode(), Run(0.1); }
    static std::string HudText(doc::Word cls = "hud-text") {
        std::string all;
        for (const doc::Document* document : doc::Document::All())
            if (document->Root())
                for (const auto& label : document->Root()->FindAll<doc::Label>({}, cls)) all += label->Get();
        return all;
    }
    static void Load(PropertyMap values) {
        SerializationHelper::LoadDataFromPropertyMaps(Data().GetObject(), {{"scene_scripted_data", std::move(values)}});
    }
    static std::string Stored(const char* key) {
        return SerializationHelper::SaveDataToPropertyMaps(Data().GetObject()).at("scene_scripted_data").at(key).Text();
    }
};

TEST_F(ScriptedModesTest, RoundsArePlayedToTheEndAndAgainAfterARestart) {
    Play(Add(R"(string log = "";
        void Say(string word) { log += word + " "; Hud.Text("log", log); }
        void OnModeStart() { Match.Play(2, 1); Match.Play(9, 60); }
        void OnRoundStart(int round) { Say("round" + round); }
        void OnGo() { if (Match.Round == 1) Match.KnockOut(Trucks.Player, 5); else Match.WinRound(Trucks.Player, 7); }
        void OnTruckEliminated(SceneObject truck) { Say("out" + Match.Alive().Count); }
        void OnRoundEnd(SceneObject winner) { Say(Trucks.IsPlayer(winner) ? "mine" : "theirs"); }
        void OnModeEnd() { Say("end" + Match.Points(Match.Leader())); })",
             1));
    auto& runner = The<ScriptedGameModeRunner>();
    Run(14);
    EXPECT_EQ(HudText(), "round1 out1 theirs round2 mine end7 Round 2 of 2");
    EXPECT_EQ(runner.CurrentPhase(), Phase::Over);

    runner.Restart();
    Run(0.5);
    EXPECT_EQ(HudText(), "round1 Round 1 of 2");
    EXPECT_EQ(Match::host->Points(&Truck().GetObject()), 0);
    Leave();
    EXPECT_FALSE(Match::host);
    EXPECT_EQ(HudText(), "");
}

TEST_F(ScriptedModesTest, BetweenTwoRoundsTrucksWaitWhereTheyBeganAndScriptsHearOfARespawn) {
    Play(Add(R"(void OnModeStart() { Match.Play(2, 2); } void OnRespawn(SceneObject truck) { Hud.Text("log", "back"); })"));
    const auto drives = [] { return dynamic_cast<const InputiPhone&>(*Truck().inputController).allowInput; };
    const auto until = [&](bool driving) {
        for (int frame = 0; frame < 900 && drives() != driving; frame++) Frame();
        ASSERT_EQ(drives(), driving);
    };
    until(true);
    const Vec3 start = Truck().GetTransform().Position();
    UIButtonDrive::Instance()->Hud().respawnTapped.Raise();
    Run(0.2);
    EXPECT_TRUE(HudText().contains("back")) << HudText();
    Truck().MoveToGround({70, 0, 70}, {});
    until(false);
    until(true);
    EXPECT_LT(Distance(Truck().GetTransform().Position(), start), 5);
}

TEST_F(ScriptedModesTest, ASavedLevelKeepsWhatIsOffAndWhereAModRunsUntilThatModeGoes) {
    const std::string mode = Add("void OnModeStart() { }"), other = Add("void OnModeStart() { }");
    ScriptEntry rain;
    rain.name = "Rain", rain.enabled = false, rain.scope = ModScopes::Custom(mode), rain.files = {{"a.uxml", "<Label/>"}};
    const std::string mod = Data().AddEntry(true, rain);
    Data().SetFile(mod, "a.uxml", std::nullopt);
    Data().SetEnabled(mode, false);
    Data().SetLevelSetting(mode, std::string(ModLevel::AiTrucksField), "2");
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());
    Open(level);
    EXPECT_FALSE(Data().Find(mod)->enabled);
    EXPECT_FALSE(Data().Find(mode)->enabled);
    EXPECT_TRUE(Data().Find(mod)->files.empty());
    EXPECT_EQ(Data().Find(mode)->aiTrucks, 2);
    Data().PickMode(mode);
    EXPECT_TRUE(Data().Find(mode)->enabled);
    EXPECT_EQ(Data().ModeToPlay()->id, mode);
    Data().RemoveEntry(mode);
    EXPECT_EQ(Data().Find(mod)->scope, ModScopes::Global);

    CommunityGameMode update;
    update.SetId("r1");
    update.Set("Version", 4);
    update.Set("Source", "int newer;");
    Data().ApplyUpdate(other, update);
    EXPECT_EQ(Data().LevelSetup({}).modes.at(0).originVersion, 4);
    EXPECT_EQ(Data().Find(other)->source, "int newer;");
}

TEST_F(ScriptedModesTest, TheScriptEditorNamesAnObjectAndPausesATest) {
    Place("Ramp");
    const std::string id = Add("public SceneObject ramp; void OnModeStart() { Hud.Text(\"r\", ramp.name); }");
    KrbScriptCommands editor;
    const auto choices = editor.Choices(ScriptPropertyKind::Object);
    editor.SetValue(id, "ramp", std::ranges::find(choices, "Ramp", &ModPropertyChoice::label)->value);
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());
    Open(level);
    Play(id);
    EXPECT_EQ(HudText() + HudText("hud-error"), "Ramp");
    EXPECT_TRUE(editor.Pause());
    Frame();
    EXPECT_TRUE(UIPause::IsPaused());
    EXPECT_TRUE(editor.Resume());
    EXPECT_FALSE(UIPause::IsPaused());
}

TEST_F(ScriptedModesTest, AMovedControlStaysThereWhenItChangesAgain) {
    Play(Add(R"(int n;
        void OnModeStart() { Match.Play(1, 60); GameUI.Move(GameUIPart.Camera, 0.5f, 0.3f); }
        void OnTick() { n++; GameUI.Label(GameUIPart.Camera, "" + n); GameUI.Scale(GameUIPart.Camera, n % 2 + 1); })"));
    Run(5);
    const auto root = UIButtonDrive::Instance()->Hud().Root();
    const Rect screen = root->OnPanel()->Top().World();
    for (int i = 0; i < 10; i++, Run(0.1)) {
        const Vec2 at = root->Find("button-camera")->World().Centre();
        EXPECT_NEAR(at.x / screen.width, 0.5, 0.01);
        EXPECT_NEAR(at.y / screen.height, 0.3, 0.01);
    }
}

TEST_F(ScriptedModesTest, PropsAreFoundByTheNameThatTheEditorShows) {
    const LanguageId before = Language::CurrentLanguage();
    Language::SetLanguage(Language::FindSupportedLanguage("ar")->language);
    const auto arabic = PropKeys::KeysNamed("حافلة مدرسة", false), english = PropKeys::KeysNamed("School Bus", false);
    Language::SetLanguage(before);
    EXPECT_EQ(arabic.size(), 1u);
    EXPECT_EQ(arabic, english);
}

TEST_F(ScriptedModesTest, NobodyWinsARoundThatSeveralLead) {
    Play(Add(R"(string log = "";
        void OnModeStart() { Match.Play(2, 1); }
        void OnGo() { if (Match.Round == 2) Match.AddPoints(Trucks.Player, 3); }
        void OnRoundEnd(SceneObject winner) { log += winner == null ? "draw " : "won "; Hud.Text("log", log); })",
             1));
    Run(14);
    EXPECT_TRUE(HudText().starts_with("draw won ")) << HudText();
}

TEST_F(ScriptedModesTest, ScriptsSeeTrucksAndLeaveTheLevelAsItWas) {
    const std::pair<std::string, std::string> cases[] = {
        {"List<SceneObject> all = Trucks.All; r = all.Count + \" \" + (Trucks.Farthest(me, all) == all[1]);", "2 True"},
        {"var some = new List<SceneObject>(); some.Add(me); r = \"\" + (Trucks.NearestTo(Vec3.zero, some) == me);", "True"},
        {"r = \"\"; foreach (var each in Match.Alive()) r += Trucks.IsPlayer(each) + \" \" + Trucks.Health(each);",
         "True 1False 1"},
        {"RaycastHit hit; Physics.Raycast(Trucks.Position(me) + Vec3.up * 9, -Vec3.up, out hit); r = \"\" + "
         "Trucks.IsPlayer(Trucks.Of(hit.collider));",
         "True"},
        {"try { r = me.name; } catch (Exception e) { r = e.Message.Contains(\"Trucks.Name(truck)\") + \"\"; }", "True"},
        {"try { Trucks.All[1].SetActive(false); r = \"done\"; } catch { r = \"refused\"; }", "refused"},
        {"r = Trucks.Health(me) + \" \" + Trucks.Health(null) + Trucks.Name(null) + Trucks.IsWrecked(null);", "1 0False"},
        {"Trucks.Boost(me, float.NaN); Trucks.Boost(me, 20); r = \"\" + Math.Round(Trucks.Speed(me) / 10);", "2"},
        {"Trucks.Boost(me, 3e38f); r = \"on\";", "on"},
        {"Trucks.Teleport(me, new Vec3(1e30f, 0, 0)); r = \"\" + (Trucks.Position(me).x < 20000);", "True"},
        {"var words = new List<string>(); words.Add(\"one\"); r = Calc.Pick(words) + Calc.Shuffle(new int[] { 7 })[0];",
         "one7"},
        {"World.Gravity = 2; World.Hide(World.Find(\"Custom Start\")); r = \"\" + World.Gravity;", "2"},
        {"World.Hide(me); r = (World.Spawn(me, Vec3.up) == null) + \" \" + (World.Find(\"Scripted\") == null);",
         "True True"},
        {"TruckInput.Lock(me, DriveAxis.Steer); r = Calc.FormatTime(125.9f);", "2:05"},
        {"Tricks.Award(me, 500); Tricks.AddTrick(me, 7); Tricks.AddTrick(me, 7); r = Tricks.Score(me) + \" \" + "
         "Tricks.ComboScore(me) + \" x\" + Tricks.Multiplier(me);",
         "14 500 x1"},
    };
    const Vec3 gravity = Physics::Gravity();
    for (const auto& [code, expected] : cases) {
        SCOPED_TRACE(code);
        const auto id = Add("void OnModeStart() { var me = Trucks.Player; string r; " + code + " Hud.Text(\"r\", r); }", 1);
        const Bytes before = Save();
        Play(id);
        if (!Match::host) continue;
        EXPECT_EQ(HudText() + HudText("hud-error"), expected);
        Leave();
        EXPECT_EQ(Physics::Gravity(), gravity);
        EXPECT_TRUE(Save() == before);
    }
}

TEST_F(ScriptedModesTest, ScriptsChangeTheGamesControlsAndHearTheirTaps) {
    Play(Add(R"(void OnModeStart() {
            GameUI.Hide(GameUIPart.Camera); GameUI.Move(GameUIPart.RearSteer, 0.5f, 0.5f); GameUI.Move(GameUIPart.Respawn, 0, 0);
            GameUI.LabelFor(Trucks.Player, GameUIPart.Respawn, "HOME"); TruckInput.BlockTaps(DriveControl.Respawn);
        }
        void Update() { if (TruckInput.Tapped(DriveControl.Respawn)) Hud.Text("t", "tapped"); })"));
    auto& hud = UIButtonDrive::Instance()->Hud();
    const auto middle = [&](DriveControl control) { return hud.Element(control)->World().Centre(); };
    EXPECT_EQ(hud.Element(DriveControl::Camera)->Resolved().Display(), doc::Display::None);
    EXPECT_EQ(middle(DriveControl::RearSteer), hud.Root()->World().Centre());
    EXPECT_TRUE(HudText("hud-error").contains("Respawn can't be moved or grown over the pause button"));
    EXPECT_EQ(HudText("script-control-label"), "HOME");

    int respawns = 0;
    const auto listener = hud.respawnTapped.Add([&] { respawns++; });
    const auto press = [&]<class E>(E event) {
        event.at = middle(DriveControl::Respawn);
        hud.Element(DriveControl::Respawn)->Send(event);
    };
    press(doc::PointerDown()), press(doc::PointerUp());
    Run(0.1);
    EXPECT_EQ(HudText(), "tapped");
    EXPECT_EQ(respawns, 0);
    Leave();
    EXPECT_EQ(UIButtonDriveHud::BlockedTaps(), DriveControl::None);
    EXPECT_EQ(HudText("script-control-label"), "");
}

TEST_F(ScriptedModesTest, APublishedLevelNamesItsScriptsAndWhoseTheyAre) {
    ScriptEntry race{}, rain{}, off{};
    race.name = "Night Race", race.modeRef = "r1:3", race.files = {{"hud.uxml", "<Label/>"}};
    rain.name = "Rain", off.name = "Fog", off.enabled = false;
    Data().AddEntry(false, race), Data().AddEntry(true, rain), Data().AddEntry(true, off);

    PublishedLevel level;
    Data().DescribeIn(level);
    EXPECT_EQ(level.ScriptedModeNames(), std::vector<std::string>{"Night Race"});
    EXPECT_EQ(level["ScriptedModeIds"].List()[0].Text(), "r1");
    EXPECT_EQ(level.ModNames(), std::vector<std::string>{"Rain"});
    ASSERT_EQ(level.scriptFiles.size(), 3u);
    EXPECT_EQ(level.scriptFiles[0]["path"].Text(), "Level/Modes/Night_Race.cs");
    EXPECT_EQ(level.scriptFiles[1]["path"].Text(), "Level/Modes/Night_Race/hud.uxml");
}

TEST_F(ScriptedModesTest, ModsHaveAPanelOfTheirOwnWhereTheyAreOrdered) {
    const auto names = [] {
        std::string all;
        for (const ScriptEntryPtr& mod : Data().Mods()) all += mod->name;
        return all;
    };
    const auto call = [](const char* method, std::vector<Value> with = {}) {
        Run(0.1);
        RecordOf<ScriptedModeData>().Find(method)->Call(Data(), with);
        Run(0.1);
    };
    for (const char* name : {"A", "B", "C"}) {
        ScriptEntry mod;
        mod.name = name;
        Data().AddEntry(true, mod);
    }
    call("MoveModDown");  // the last mod can't move further down
    EXPECT_EQ(names(), "ABC");
    call("MoveModUp");
    EXPECT_EQ(names(), "ACB");
    call("SelectMod", {Data().Mods()[0]->id});
    call("MoveModDown");
    EXPECT_EQ(names(), "CAB");
    UndoManager::Undo();
    EXPECT_EQ(names(), "ACB");
}

TEST_F(ScriptedModesTest, TheMakerPicksAModeFromCards) {
    auto& modes = The<GameModesData>();
    const auto cards = [](GameModePickerDialog& picker) {
        std::string all;
        for (const auto& name : picker.Root()->FindAll<doc::Label>("gp-card-name")) all += name->Get() + ".";
        return all;
    };
    const auto press = [](GameModePickerDialog& picker, std::string_view name) {
        for (const auto& card : picker.Root()->FindAll<doc::Button>("gp-card"))
            if (card->Find<doc::Label>("gp-card-name")->Get() == name) return card->clicked.Raise();
        ADD_FAILURE() << name;
    };
    auto* picker = &GameModePickerDialog::Open(modes);
    Run(0.1);
    EXPECT_TRUE(cards(*picker).starts_with("Free Roam.Freestyle.Drag Race.")) << cards(*picker);
    press(*picker, "Freestyle");
    Run(0.1);
    EXPECT_EQ(modes.ShownMode()->GamemodeTag(), "FREESTYLE");

    Data().PickMode(Add("void OnModeStart() { }"));
    picker = &GameModePickerDialog::Open(modes);
    Run(0.1);
    EXPECT_TRUE(cards(*picker).starts_with("Test.")) << cards(*picker);
    EXPECT_EQ(modes.ShownMode(), &Data());
    press(*picker, "Test");
    Run(0.1);
    EXPECT_FALSE(UXMLDialog::IsOpen<GameModePickerDialog>());
}

TEST_F(ScriptedModesTest, ASettingIsAnObjectThatTheMakerPicks) {
    SceneObject& ramp = Place("Ramp");
    Add("public SceneObject ramp; public SceneObject[] all; void OnModeStart() { Hud.Text(\"r\", ramp.name + all.Length); "
        "}");
    const auto pick = [&](int setting, SceneObject& object) {
        Run(0.1);
        RecordOf<ScriptedModeData>().Find("m_selectedProperty")->Set(Value(&Data()), Value(setting));
        RecordOf<ScriptedModeData>().Find("PickInLevel")->Call(Value(&Data()), {});
        Selection::SelectObject(&object);
    };
    EXPECT_TRUE(Data().StartTest(Data().Modes().front()->id));  // the test starts without the ramp
    pick(0, ramp), pick(1, ramp), pick(1, ramp);
    pick(1, *ramp.Get<RuntimeEditableEntity>()->DuplicateEntity());
    EXPECT_TRUE(The<InspectorDock>().turnsToSelection) << "the next selection is no setting";
    const Bytes saved = Save();
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, saved);
    Open(level);
    Play(Data().Modes().front()->id);
    EXPECT_EQ(HudText() + HudText("hud-error"), "Ramp2");
}

TEST_F(ScriptedModesTest, EndlessRepairsDoNotStopTheGame) {
    Play(
        Add(R"(void OnModeStart() { for (int i = 0; i < 20000; i++) Trucks.Repair(Trucks.Player); Hud.Text("r", "on"); })"));
    EXPECT_EQ(HudText(), "on");
    EXPECT_TRUE(HudText("hud-error").ends_with("at most 20 repairs a second"));
}

TEST_F(ScriptedModesTest, WildNumbersGoNoFurtherThanTheScript) {
    const engine::Logged expected;
    Play(Add(R"(
        int now;
        void Update() {
            SceneObject truck = Trucks.Player;
            float wild = now % 3 == 0 ? 3e38f : now % 3 == 1 ? -3e38f : 0f / 0f;
            if (now < 30) Trucks.Boost(truck, wild);
            else if (now < 60) Trucks.Teleport(truck, new Vec3(wild, 10, wild));
            else if (now < 90) World.Gravity = wild;
            else if (now < 120) { Trucks.SetGravityScale(truck, wild); TruckInput.Set(truck, DriveAxis.Throttle, wild); }
            else if (now < 150) { Tricks.AddTrick(truck, 2147483647); Hud.Bar("b", wild, "", "top"); }
            else if (now == 150) { Hud.Clear(); Hud.Text("r", "on"); }
            now++;
        })"));
    Run(5);
    EXPECT_EQ(HudText() + HudText("hud-error"), "on");
    EXPECT_LT(Length(Trucks::Position(Trucks::Player())), 10'000);
}

TEST_F(ScriptedModesTest, InTheDerbyARamScoresAndThePlayersEndIsTheRounds) {
    Play(Data().CreateEntry("mode", "", "DemolitionDerby").value());
    Run(3);
    const auto trucks = Match::host->All();
    ASSERT_EQ(trucks.size(), 4u);
    Match::host->Boost(trucks[0], 30);
    for (int frame = 0; frame < 600 && Match::host->Points(trucks[0]) == 0; frame++) Frame();
    EXPECT_GT(Match::host->Points(trucks[0]), 0);

    Match::host->Eliminate(trucks[0]);
    Run(5.5);
    EXPECT_EQ(Match::host->Round(), 2);
    EXPECT_GT(Match::host->Health(trucks[0]), 0.99f);
    Run(3);
    EXPECT_TRUE(dynamic_cast<const InputiPhone&>(*Truck().inputController).allowInput);
    EXPECT_EQ(HudText("hud-error"), "");
}

TEST_F(ScriptedModesTest, ASavedLevelIsPlayedFromTheMenuWithItsSettingsAndDocuments) {
    Data().SetProperty(Data().CreateEntry("mode", "", "KeepMoving").value(), "FuseSeconds", "1");
    ScriptEntry mod;
    mod.source = R"(void OnModeStart() { UI.Show("sign"); })";
    mod.files["sign.uxml"] = R"(<UXML><Label class="sign" text="Hello" /></UXML>)";
    Data().AddEntry(true, mod);
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());

    Enter<GameModeCommunityPlay>(level, "SCRIPTED");
    Run(0.5);
    Find::First<CameraFlight>()->Complete();
    Run(3.5);
    EXPECT_EQ(HudText("sign"), "Hello");
    EXPECT_TRUE(HudText().starts_with("Stay above 20 km/h"));
    Run(1.5);
    Press("done-btn");  // in the screen for the photo
    EXPECT_TRUE(Shows("MATCH OVER"));
    EXPECT_TRUE(Shows("Place 1 of 1"));
    Answer("Done");
    Settle();
    EXPECT_EQ(HudText("sign"), "");
    EXPECT_FALSE(Match::host);
}

TEST_F(ScriptedModesTest, AModRunsBesideABuiltInMode) {
    const auto id = Data().CreateEntry("mod", "", "Mods/MoonGravity").value();
    EXPECT_FALSE(Data().SetProperty(id, "GravityPercent", "much"));
    EXPECT_TRUE(Data().SetProperty(id, "GravityPercent", "25"));
    auto& runner = The<FreeroamGameModeRunner>();
    The<PlayModeButtonHelper>().Play(runner, runner.GetPlayModes().front());
    Run(0.5);
    EXPECT_EQ(HudText(), "Moon gravity");
    EXPECT_EQ(Truck().Get<ScriptGravityScale>()->scale, 0.25f);
    Leave();
    EXPECT_FALSE(Match::host);
}

TEST_F(ScriptedModesTest, AModIsNotTestedWithoutIt) {
    const auto id = Data().CreateEntry("mod", "", "Mods/MoonGravity").value();
    Data().Find(id)->scope = "FREESTYLE";  // this mode is switched off
    EXPECT_TRUE(Data().StartTest(id).value_or("").contains("NOT USED IN"));
    EXPECT_FALSE(RuntimeEditorPlayMode::IsPlayModeActive());
}

TEST_F(ScriptedModesTest, ASaveEndsTheModeBeforeItBeginsAnew) {
    const std::string id = Add(R"(void OnModeEnd() { Storage.SetInt("ends", Storage.GetInt("ends") + 1); })");
    Play(id);
    Data().SetSource(id, R"(void OnModeStart() { Hud.Text("r", "ends " + Storage.GetInt("ends")); })");
    Run(1);
    EXPECT_EQ(HudText(), "ends 1");
}

TEST_F(ScriptedModesTest, TemplatesCompileAndWhatDoesNotBlocksSaving) {
    for (const ScriptTemplate& each : ScriptTemplateStore::Catalog().Templates())
        EXPECT_EQ(ScriptEnvironment::Loader().Errors(each.source, each.resource, true), std::vector<std::string>());

    const auto id = Add("ScriptGravityScale forbidden = new ScriptGravityScale();");
    ASSERT_EQ(SaveBlocker::All().size(), 1u);
    EXPECT_TRUE(SaveBlocker::All()[0]->ErrorMessage().starts_with("Test: Level/Modes/Test.cs(1)"));
    EXPECT_TRUE(Data().StartTest(id));
    UndoManager::Undo();
    Run(0.1);
    EXPECT_TRUE(Data().Modes().empty());
    EXPECT_FALSE(Data().GameModeEnabled());
    EXPECT_TRUE(SaveBlocker::All().empty());
}

TEST_F(ScriptedModesTest, ThePageForAuthorsCompilesAndNamesAllThatThereIs) {
    const std::string page(AsText(*Files::Read("content/ScriptDocs/GameModes.md")));
    int examples = 0;
    for (std::size_t at = page.find("```cs\n"); at != std::string::npos; at = page.find("```cs\n", at + 1), examples++) {
        const std::string code = page.substr(at + 6, page.find("\n```", at + 6) - at - 6);
        EXPECT_EQ(ScriptEnvironment::Loader().Errors(code, "example", true), std::vector<std::string>()) << code;
    }
    EXPECT_GE(examples, 2);
    for (const TypeRecord* type :
         {&RecordOf<Match>(), &RecordOf<Trucks>(), &RecordOf<Tricks>(), &RecordOf<TruckInput>(), &RecordOf<Hud>(),
          &RecordOf<GameUI>(), &RecordOf<World>(), &RecordOf<Zone>(), &RecordOf<Calc>()})
        for (const Member& member : type->Members())
            EXPECT_TRUE(page.contains(member.Name())) << type->Name() << "." << member.Name();
}

TEST_F(ScriptedModesTest, WhatWouldNeverRunIsTold) {
    const std::pair<const char*, const char*> cases[] = {
        {"void OnTruckHit(SceneObject truck) {}", "OnTruckHit is never called: it takes 3 parameter(s), not 1"},
        {"void OnModeStart() { Match.After(1, \"Gone\"); }", "the script has no method Gone()"},
        {"void OnModeStart() { Hud.Text(\"a\", \"b\", \"left\"); }", "there is no anchor 'left'"},
        {"void OnModeStart() { var all = Trucks.All; all.Count2(); }", "It has: Count,"},
    };
    for (const auto& [source, told] : cases) {
        Play(Add(source));
        EXPECT_PRED_FORMAT2(testing::IsSubstring, told, HudText("hud-error"));
        Leave();
    }
}

TEST_F(ScriptedModesTest, OlderLevelsAreMigratedAndDamagedOnesKept) {
    Load({{"source", std::string("public int a;")}, {"slots", std::string(R"({"a":"4"})")}, {"gameModeEnabled", true}});
    ASSERT_TRUE(Data().ModeToPlay());
    EXPECT_EQ(Data().ModeToPlay()->values.at("a"), "4");
    EXPECT_EQ(Data().PlayerCount(), 4);
    EXPECT_EQ(Stored("source"), "");

    Load({{"mods", std::string("[{")}});
    EXPECT_FALSE(Data().CreateEntry("mod", "", "Mods/Blank"));
    EXPECT_EQ(Stored("mods"), "[{");
    Data().DiscardDamaged();
    EXPECT_EQ(Stored("mods"), "[]");
    EXPECT_EQ(Data().Modes().size(), 1u);

    Load({{"mods", std::string(3'000'000, ' ') + "[]"}});  // too long
    EXPECT_FALSE(Data().CreateEntry("mod", "", "Mods/Blank"));
    Data().DiscardDamaged();
    EXPECT_TRUE(Data().CreateEntry("mod", "", "Mods/Blank"));
}

}  // namespace
}  // namespace game
