#include <set>

#include "engine/assets/files.h"
#include "engine/assets/preferences.h"
#include "engine/ui/doc/text_field.h"
#include "game/data/store/careers.h"
#include "game/data/store/database.h"
#include "game/editor/play_mode.h"
#include "game/editor/saving/save_blocker.h"
#include "game/modes/editor/level_lists.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/online/backend/ownership.h"
#include "game/screens/levels/parse_save_menu.h"
#include "tests/engine/core/logged.h"
#include "tests/game/level_editor/editor_fixture.h"
#include "tests/game/online/cloud_stand_in.h"

namespace game {
namespace {

class EditorFilesTest : public EditorTest {
protected:
    static LevelPtr SaveAs(std::string name) {
        Editor().OnSaveButtonPressed();
        Run(0.3);
        if (!Shows("Name your level")) throw Error("The editor does not ask for a name");
        UXMLDialog::TopModal()->Root()->Find<doc::TextField>()->Set(name);
        Answer("Save");
        return LocalLevels::All().at(0);
    }
    static Path FileOf(const LevelPtr& level) {
        return engine::Files::In(LocalLevels::Folder(), LocalLevels::IdOf(*level) + ".bytes");
    }

    // Ends like a crash, so that only the autosave contains the changes.
    static void AutosaveAndVanish() {
        Editor().LocalAutosave();
        Run(0.2);
        Enter<GameModeMainMenu>();
    }
};

class Veto final : public SaveBlocker {
public:
    std::string ErrorMessage() const override { return "no finish"; }
    void Validate() override { SetValid(false); }
    static void Describe(Type<Veto>& t) { t.Name("Tests.Veto").Base<SaveBlocker>(); }
};

TEST_F(EditorFilesTest, EveryTemplateOpensCleanAndComesBackExactlyAfterASave) {
    for (const LevelPtr& source : LocalLevels::Templates()) {
        SCOPED_TRACE(source->Name());
        complaints_.clear();
        Open(source);
        EXPECT_FALSE(Editor().IsDirty() || UndoManager::CanUndo());
        Place("mine", {3, 0, 4});
        EXPECT_TRUE(Editor().IsDirty());
        const LevelPtr saved = SaveAs("From " + source->Name());
        EXPECT_FALSE(Editor().IsDirty());
        const Bytes before = Save();
        const auto listed = Listing();

        Open(saved);
        EXPECT_EQ(Differences(Listing(), listed), std::vector<std::string>());
        EXPECT_EQ(Editor().DraftLevel()->Name(), "From " + source->Name());
        EXPECT_EQ(ToJson(SceneEditData::FromBytes(Save())), ToJson(SceneEditData::FromBytes(before)));
        EXPECT_EQ(complaints_, std::vector<std::string>());
    }
    EXPECT_EQ(LocalLevels::All().size(), LocalLevels::Templates().size());
}

// People write scripts in the browser while they drive. What a drive knocks over isn't theirs.
TEST_F(EditorFilesTest, AnAutosaveDuringATestDriveHasTheLatestScriptsButNotWhatTheDriveHasMoved) {
    Open(Template("Empty Field"));
    Place("mine", {1, 0, 0});
    auto* scripts = Find::First<ScriptedModeData>(Inactive::Include);
    const auto id = scripts->AddEntry(false, ScriptEntry());
    scripts->SetSource(id, "early");
    RuntimeEditorPlayMode::EnterPlayMode();
    Named("mine")->GetTransform().SetPosition({9, 0, 0});
    scripts->SetSource(id, "late");
    Editor().OnApplicationQuit();
    Enter<GameModeMainMenu>();

    Open(Template("Empty Field"), "Recover Unsaved Changes");
    EXPECT_EQ(Find::First<ScriptedModeData>(Inactive::Include)->Modes().at(0)->source, "late");
    EXPECT_NEAR(Named("mine")->GetTransform().Position().x, 1, 0.01);
}

// The form would save what the drive has knocked over.
TEST_F(EditorFilesTest, NobodyDrivesOffWhileTheFormForPublishingIsOnItsWay) {
    CloudStandIn::Install([](std::string, Parse::Map) static -> Task<Response<Parse::Map>> {
        co_await RealSeconds(0.5);
        co_return Parse::Map();
    });
    CloudStandIn::SignIn("ivy");
    Open(Template("Empty Field"));
    SaveAs("Ivy Land");
    Editor().OnPublishButtonPressed();
    if (Shows("Publish without them?")) Answer("Publish");
    int frames = 0, free = 0;
    for (; frames < 300 && !Find::First<ParseSaveMenu>(); frames++, Frame()) free += !UXMLDialog::TopModal();
    EXPECT_TRUE(Find::First<ParseSaveMenu>() && frames > 60);
    EXPECT_LT(free, 25) << "each answer takes 30 frames, and a spinner needs some to open";
}

TEST_F(EditorFilesTest, AScriptThatWasSavedInTheBrowserOutlastsACrash) {
    Open(Template("Empty Field"));
    auto* scripts = Find::First<ScriptedModeData>(Inactive::Include);
    const auto id = scripts->AddEntry(false, ScriptEntry());
    const LevelPtr level = SaveAs("Mine");
    if (Shows("OK")) Answer("OK");  // the mode can't be played yet
    RuntimeEditorPlayMode::EnterPlayMode();
    scripts->SetSource(id, "late");
    Run(2);
    Enter<GameModeMainMenu>();

    Open(level, "Recover Unsaved Changes");
    EXPECT_EQ(Find::First<ScriptedModeData>(Inactive::Include)->Modes().at(0)->source, "late");
}

TEST_F(EditorFilesTest, UnsavedWorkOnATemplateIsOfferedUntilItIsSavedOrGivenUp) {
    Open(Template("Empty Field"));
    Place("mine");
    AutosaveAndVanish();
    Open(Template("Empty Field"), "Recover Unsaved Changes");
    EXPECT_TRUE(Named("mine") && Editor().IsDirty());

    Open(Template("Empty Field"), "Start New");
    EXPECT_FALSE(Named("mine"));
    Place("second");
    Editor().LocalAutosave();
    SaveAs("Mine");
    Open(Template("Empty Field"), "Recover Unsaved Changes");  // the autosave of the second level hasn't touched this one
    EXPECT_TRUE(Named("mine") && !Named("second"));
    Open(Template("Empty Field"), "Start New");
    Open(Template("Empty Field"));  // a question would block this test, so there must be none
    EXPECT_FALSE(Named("mine"));
}

TEST_F(EditorFilesTest, ALevelThatWasNeverSavedIsListedWhateverBecomesOfItsTemplate) {
    const LevelPtr strangers = std::make_shared<PublishedLevel>();  // its maker will delete it
    strangers->SetId("gone"), strangers->SetName("Strange Park");
    strangers->useForTemplateOrPlay = true;
    for (const char* thing : {"first", "second", "third"}) {
        const engine::Logged expected;  // nobody answers for the template
        SceneEditorSaveDataHelper::LoadLevel(strangers);
        for (int frame = 0; frame < 300 && !Shows("OK") && !Shows("Start New"); frame++) Frame();
        while (Shows("Start New")) Answer("Start New");
        Settle();
        Place(thing);
        Editor().OnApplicationQuit();
        Enter<GameModeMainMenu>();
    }
    const auto all = LevelAutosave::AllUnsaved();
    ASSERT_EQ(all.size(), 3u);
    EXPECT_TRUE(all.at(0).level);
    std::set<std::string> found;
    for (const auto& unsaved : all) {
        Open(unsaved.level);
        for (const char* thing : {"first", "second", "third"})
            if (Named(thing)) found.insert(thing);
    }
    EXPECT_EQ(found.size(), 3u);
    SaveAs("Mine");
    EXPECT_EQ(LevelAutosave::AllUnsaved().size(), 2u);
}

TEST_F(EditorFilesTest, UnsavedWorkStaysWhileThePlayerIsAskedAboutIt) {
    Open(Template("Empty Field"));
    Place("mine");
    AutosaveAndVanish();
    SceneEditorSaveDataHelper::LoadLevel(Template("Empty Field"));
    for (int frame = 0; frame < 300 && !Shows("Start New"); frame++) Frame();
    Place("meanwhile");  // a script could do that from the browser
    Loop::Step(SceneEditorSaveDataHelper::kAutosaveSeconds + 1);
    Editor().OnApplicationQuit();
    Run(0.2);
    Answer("Recover Unsaved Changes");
    Settle();
    EXPECT_TRUE(Named("mine"));
}

TEST_F(EditorFilesTest, NobodyElseIsAskedAboutAPlayersUnsavedWork) {
    Ownership::SetPlayer("ivy");
    Open(Template("Empty Field"));
    Place("ivy's");
    AutosaveAndVanish();
    for (const char* friends : {"job", Ownership::kMachine}) {
        Ownership::SetPlayer(friends);
        Open(Template("Empty Field"));  // a question would block this test, so there must be none
        EXPECT_FALSE(Named("ivy's"));
        Place("friend's");
        AutosaveAndVanish();
    }
    Ownership::SetPlayer("ivy");
    Open(Template("Empty Field"), "Recover Unsaved Changes");
    EXPECT_TRUE(Named("ivy's") && !Named("friend's"));
}

TEST_F(EditorFilesTest, WhoeverSignsOutWhileALevelIsOpenFindsItAndSoDoesWhoGoesOn) {
    Ownership::SetPlayer("ivy");
    Open(Template("Empty Field"));
    Place("ivy's");
    Ownership::SetPlayer("job");
    Place("job's");
    Editor().OnApplicationQuit();
    Enter<GameModeMainMenu>();
    for (const char* player : {"ivy", "job"}) {
        Ownership::SetPlayer(player);
        Open(Template("Empty Field"), "Recover Unsaved Changes");
        EXPECT_TRUE(Named("ivy's")) << player;
    }
}

TEST_F(EditorFilesTest, WhoeverSignsInWhileALevelIsOpenFindsItOnlyOnce) {
    Open(Template("Empty Field"));
    Place("ivy's");
    Ownership::SetPlayer("ivy");
    Editor().OnApplicationQuit();
    Enter<GameModeMainMenu>();
    for (const char* player : {"ivy", Ownership::kMachine}) {
        Ownership::SetPlayer(player);
        EXPECT_EQ(LevelAutosave::AllUnsaved().size(), 1u) << player;
    }
}

// A player who has played without an account has probably created one since.
TEST_F(EditorFilesTest, WhoSignsInGoesOnWithACopyOfWhatWasMadeWithoutAnAccount) {
    Open(Template("Empty Field"));
    Place("early");
    AutosaveAndVanish();
    Ownership::SetPlayer("job");
    Open(Template("Empty Field"), "Start New");
    Open(Template("Empty Field"));  // the question comes only once
    Ownership::SetPlayer("ivy");
    Open(Template("Empty Field"), "Recover Unsaved Changes");
    EXPECT_TRUE(Named("early"));
    SaveAs("Ivy's");
    Open(Template("Empty Field"));
    EXPECT_FALSE(Named("early"));
    Ownership::SetPlayer(Ownership::kMachine);
    Open(Template("Empty Field"), "Recover Unsaved Changes");
    EXPECT_TRUE(Named("early"));
}

TEST_F(EditorFilesTest, UnsavedWorkOfAnOlderGameGoesToWhoeverRecoversIt) {
    Open(Template("Empty Field"));
    Place("old");
    const std::string id = LocalLevels::IdOf(*Template("Empty Field")) + "_new_local.bytes";
    FileCache::Get(CacheTier::Persistent, "levelDraft_" + id + "_local.bytes").WriteBytes(Save());
    Ownership::SetPlayer("ivy");
    Open(Template("Empty Field"), "Recover Unsaved Changes");
    EXPECT_TRUE(Named("old"));
    Ownership::SetPlayer("job");
    Open(Template("Empty Field"));
    EXPECT_FALSE(Named("old"));
    Ownership::SetPlayer("ivy");
    Open(Template("Empty Field"), "Recover Unsaved Changes");
    EXPECT_TRUE(Named("old"));
}

TEST_F(EditorFilesTest, OnlyItsMakerChangesOrDeletesALevel) {
    Ownership::SetPlayer("lea");
    Open(Template("Empty Field"));
    Place("lea's");
    const LevelPtr leas = SaveAs("Lea Land");
    const Bytes before = *Files::Read(FileOf(leas));

    Ownership::SetPlayer("max");
    Open(leas);
    Place("max's");
    const LevelPtr copy = SaveAs("Max Land");
    EXPECT_NE(LocalLevels::IdOf(*copy), LocalLevels::IdOf(*leas));
    EXPECT_EQ(*Files::Read(FileOf(leas)), before);
    EXPECT_EQ(LocalLevels::All().size(), 2);
    EXPECT_THROW(LocalLevels::Delete(*LocalLevels::All().at(1)), ArgumentError);
    Place("more");
    Editor().OnSaveButtonPressed();  // the level belongs to him now, so it is saved without asking for a name
    Run(0.3);
    EXPECT_EQ(LocalLevels::All().size(), 2);
    EXPECT_FALSE(Editor().IsDirty());

    const auto files = [] { return std::distance(std::filesystem::directory_iterator(LocalLevels::Folder()), {}); };
    const auto all = files();
    EXPECT_TRUE((*LocalLevels::All().at(0))["Thumbnail"]);
    LocalLevels::Delete(*LocalLevels::All().at(0));
    EXPECT_EQ(files(), all / 2);  // the level's picture was copied, too
}

// A father plays without an account. His child answers "Whose is the career?" with Enter.
TEST_F(EditorFilesTest, WhoeverSaysThatTheMachinesCareerIsTheirsGetsCopiesOfItsLevels) {
    Open(Template("Empty Field"));
    Place("dad's");
    const LevelPtr dads = SaveAs("Dad Land");
    const Bytes before = *Files::Read(FileOf(dads));
    Ownership::SetPlayer("lea");
    Database::CareerOwner career;
    career.owner = "lea", career.accounts = {Ownership::kMachine};
    Database::Put(*Database::ObjectDb(), career);
    for (int time = 0; time < 2; time++) Careers::copied.Raise(Ownership::kMachine);  // the second time, she has it already
    ASSERT_EQ(LocalLevels::All().size(), 2u);
    EXPECT_FALSE(LocalLevels::IsTheirs(*dads));

    Place("lea's");  // dad's level is still open
    SaveAs("Lea Land");
    EXPECT_EQ(LocalLevels::All().size(), 2u) << "she goes on with her copy";
    career.owner = Ownership::kMachine, career.accounts = {"lea"};
    Database::Put(*Database::ObjectDb(), career);
    Ownership::SetPlayer(Ownership::kMachine);
    for (int time = 0; time < 2; time++) Careers::copied.Raise("lea");  // and back: his has another state, and stays
    ASSERT_EQ(LocalLevels::All().size(), 3u);
    EXPECT_TRUE(LocalLevels::All().at(0)->Name().starts_with("Lea Land (")) << LocalLevels::All().at(0)->Name();
    Ownership::SetPlayer("lea");
    for (const LevelPtr& level : LocalLevels::All())
        if (LocalLevels::IsTheirs(*level)) LocalLevels::Delete(*level);
    EXPECT_EQ(*Files::Read(FileOf(dads)), before);
    Ownership::SetPlayer(Ownership::kMachine);
    EXPECT_TRUE(LocalLevels::IsTheirs(*dads));
}

TEST_F(EditorFilesTest, WhoeverRegistersFindsTheLastEveningsUnsavedChangesInTheirCopy) {
    Open(Template("Empty Field"));
    Place("dad's");
    SaveAs("Dad Land");
    Place("ramp");
    AutosaveAndVanish();
    Ownership::SetPlayer("dad");
    LocalLevels::TakeOverLevelsOf(Ownership::kMachine);
    std::vector<LevelPtr> own = LocalLevels::All();
    std::erase_if(own, [](const LevelPtr& level) { return !LocalLevels::IsTheirs(*level); });
    ASSERT_EQ(own.size(), 1u);
    Open(own[0], "Recover Unsaved Changes");
    EXPECT_TRUE(Named("ramp"));
    Editor().OnSaveButtonPressed();
    Run(0.3);
    Open(own[0]);  // a question would block this test, so there must be none
    EXPECT_TRUE(Named("ramp"));
}

// Accounts of one name at two servers may be one player's, or not.
TEST_F(EditorFilesTest, ANamesakeIsAskedOnceWhoseTheLevelsAre) {
    for (const char* id : {"maxi", "maxi_there", "maxi_elsewhere", "maxi_anew"})
        Preferences::Set("PLAYER_NAME " + std::string(id), std::string_view("Maxi"));
    Ownership::SetPlayer("maxi");
    Open(Template("Empty Field"));
    SaveAs("Park");
    Enter<GameModeMainMenu>();
    const auto levelsAfter = [](const char* player, std::string_view answer) {
        Ownership::SetPlayer(player);
        LevelLists::ChooseLevelToEdit();
        Answer(answer);
        EXPECT_TRUE(Shows("Park"));
        UXMLDialog::TopModal()->Close();
        Run(0.3);
        EXPECT_EQ(LocalLevels::Namesake(), "");
        return std::ranges::count_if(LocalLevels::All(),
                                     [](const LevelPtr& level) { return LocalLevels::IsTheirs(*level); });
    };
    EXPECT_EQ(levelsAfter("maxi_elsewhere", "Somebody else"), 0);
    EXPECT_EQ(levelsAfter("maxi_there", "That was me"), 1);
    LocalLevels::NoteIsPublished(*LocalLevels::All().at(0), true);
    Ownership::SetPlayer("maxi_anew");
    LocalLevels::TakeOverLevelsOf("maxi_there");  // who has said that the others were Maxi, too
    EXPECT_EQ(LocalLevels::Namesake(), "");
    EXPECT_EQ(LocalLevels::Listed().size(), 3u);
    for (const char* id : {"maxi_there", "maxi_anew"})
        Preferences::Set("PLAYER_SERVER " + std::string(id), std::string_view("there"));
    EXPECT_EQ(LocalLevels::Listed().size(), 2u) << "that server was set up anew, and its account's Park is the same";
    for (const LevelPtr& level : LocalLevels::All())
        if (LocalLevels::IsTheirs(*level))
            EXPECT_TRUE(LocalLevels::NoteIsPublished(*level, false)) << "others could see it there before";
}

TEST_F(EditorFilesTest, ALevelOfAnOlderGameStaysEverybodys) {
    Open(Template("Empty Field"));
    const LevelPtr level = SaveAs("Old");
    Files::Replace(Path(FileOf(level)).replace_extension(".json"), AsBytes(R"({"name": "Old"})"));
    for (const char* player : {"lea", "max"}) {
        Ownership::SetPlayer(player);
        Open(LocalLevels::All().at(0));
        Place(player);
        Editor().OnSaveButtonPressed();
        Run(0.3);
        EXPECT_FALSE(Editor().IsDirty());
    }
    EXPECT_EQ(LocalLevels::All().size(), 1);
}

// The clock may have been wrong when the level was saved.
TEST_F(EditorFilesTest, UnsavedWorkOnALevelIsOfferedUntilItIsSavedOrTurnedDownTwice) {
    Open(Template("Empty Field"));
    const LevelPtr level = SaveAs("Mine");
    Place("later");
    AutosaveAndVanish();

    const auto savedAt = std::filesystem::last_write_time(FileOf(level));
    for (const auto ahead : {std::chrono::hours(2), std::chrono::hours(-2)}) {
        std::filesystem::last_write_time(FileOf(level), savedAt + ahead);
        Open(level, "Recover Unsaved Changes");
        EXPECT_TRUE(Named("later"));
    }
    Open(level, "Load Last Save");
    EXPECT_FALSE(Named("later"));
    Open(level, "Recover Unsaved Changes");  // the player has changed their mind
    EXPECT_TRUE(Named("later"));
    Open(level, "Load Last Save");  // the second time
    Open(level);
    EXPECT_FALSE(Named("later"));
}

TEST_F(EditorFilesTest, WhoeverRecoversWorkOnAnEarlierSaveIsTold) {
    Open(Template("Empty Field"));
    const LevelPtr level = SaveAs("Mine");
    const Bytes first = *Files::Read(FileOf(level));
    Place("second");
    Editor().OnSaveButtonPressed();
    Run(0.3);
    const Bytes second = *Files::Read(FileOf(level));
    Files::Replace(FileOf(level), first);
    Open(level);
    Place("draft");
    AutosaveAndVanish();
    Files::Replace(FileOf(level), second);

    SceneEditorSaveDataHelper::LoadLevel(level);
    for (int frame = 0; frame < 300 && !Shows("Load Last Save"); frame++) Frame();
    EXPECT_TRUE(Shows("saved since they were begun"));
    Answer("Load Last Save");
    Settle();
    EXPECT_TRUE(Named("second") && !Named("draft"));
    Place("third");
    Editor().OnSaveButtonPressed();
    Run(0.3);
    Open(level);  // after somebody has refused the unsaved work and saved something else, there is no further question
    EXPECT_TRUE(Named("third"));
}

TEST_F(EditorFilesTest, ADamagedAutosaveGivesWayToTheLastSave) {
    Open(Template("Empty Field"));
    Place("saved");
    const LevelPtr level = SaveAs("Mine");
    std::filesystem::last_write_time(FileOf(level), std::filesystem::last_write_time(FileOf(level)) - std::chrono::hours(1));
    FileCache::Get(CacheTier::Persistent, "levelDraft_" + LocalLevels::IdOf(*level) + "_local.bytes")
        .WriteBytes(AsBytes("rubbish"));
    Open(level, "Recover Unsaved Changes");
    EXPECT_TRUE(Named("saved"));
    EXPECT_TRUE(Shows("could not be recovered"));
}

TEST_F(EditorFilesTest, ADamagedLevelLeadsHomeAndIsNotOverwritten) {
    const engine::Logged expected;
    Open(Template("Stunt Park"));
    const LevelPtr level = SaveAs("Mine");
    Bytes half = *Files::Read(FileOf(level));
    half.resize(half.size() / 2);
    Files::Replace(FileOf(level), half);
    Files::Replace(Path(FileOf(level)).replace_extension(".json"), AsBytes("{\"name\": "));

    ASSERT_EQ(LocalLevels::All().size(), 1);
    Open(LocalLevels::All()[0]);
    Settle();
    EXPECT_EQ(ModeName(), "GameModeMainMenu");
    EXPECT_TRUE(Shows("damaged"));
    EXPECT_EQ(Time::Scale(), 1);
    EXPECT_EQ(Files::Read(FileOf(level)), half);
}

TEST_F(EditorFilesTest, AModeThatCannotBePlayedYetIsNamedOnceAndKeepsNobodyFromSaving) {
    Open(Template("Empty Field"));
    const LevelPtr level = SaveAs("Mine");
    Place("mine").Add<Veto>();
    Editor().OnSaveButtonPressed();
    Run(0.3);
    EXPECT_TRUE(Shows("no finish") && !Editor().IsDirty());
    Answer("OK");
    Place("more");
    Editor().OnSaveButtonPressed();
    Run(0.3);
    EXPECT_FALSE(Shows("no finish"));
    Open(level);
    EXPECT_TRUE(Named("mine") && Named("more"));
}

TEST_F(EditorFilesTest, LeavingAsksAndStaysWhenSavingFails) {
    Open(Template("Empty Field"));
    const LevelPtr level = SaveAs("Mine");
    Place("mine");
    std::filesystem::rename(LocalLevels::Folder(), folder_ / "away");
    Files::Replace(LocalLevels::Folder(), {});  // creates a file with the name that the folder should have
    Editor().OnExitButtonPressed();
    Answer("Save and Exit");
    EXPECT_TRUE(Shows("Unable to save") && Editor().IsDirty() && RuntimeSceneEditor::IsRunning());

    std::filesystem::remove(LocalLevels::Folder());
    Editor().OnExitButtonPressed();
    Answer("Save and Exit");
    Settle();
    EXPECT_EQ(ModeName(), "GameModeMainMenu");
    EXPECT_EQ(Time::Scale(), 1);
    Open(level);
    EXPECT_TRUE(Named("mine"));
}

}  // namespace
}  // namespace game
