#include "engine/render/image.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/online/levels/boards/leaderboards.h"
#include "game/online/levels/community_game_mode.h"
#include "game/online/levels/level_lists.h"
#include "game/online/levels/prepend_entry_query.h"
#include "game/screens/levels/community_modes/game_mode_upload_dialog.h"
#include "game/screens/levels/parse_save_menu.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

std::string Object(const std::string& type, const std::string& id, const std::string& fields = "") {
    return R"({"__type":"Object","className":")" + type + R"(","objectId":")" + id + "\"" + fields + "}";
}

class LevelStore : public ScriptedBackendTest {
protected:
    static WebReply Result(const std::string& json) { return Says(R"({"result":)" + json + "}"); }
    Parse::Data Sent() { return Await(Parse::Read(requests_.back().body)); }

    std::shared_ptr<PublishedLevel> Canyon(const std::string& fields = "") {
        replies_ = {Result(Object("PublishedLevel", "canyon", fields))};
        const auto level = Await(PublishedLevel::GetById("canyon")).Value();
        requests_.clear();
        return level;
    }
};

TEST_F(LevelStore, AMuchPlayedLevelCanOnlyBeHidden) {
    using enum PublishedContentStateFlags;
    EXPECT_EQ(Canyon(R"(,"IsPublished":true,"HighestPlayCount":99)")->PublishState(), Published | CanBeDeleted);
    EXPECT_EQ(Canyon(R"(,"IsPublished":true,"HighestPlayCount":100)")->PublishState(), Published | CanBeHidden);
    EXPECT_EQ(Canyon(R"(,"IsHidden":true,"HighestPlayCount":100)")->PublishState(), Hidden | CanBeDeleted);
}

TEST_F(LevelStore, WhatWasWrittenForPublishingStaysHoweverTheFormIsClosed) {
    LogIn("anna");
    const auto open = [](const std::string& id = "", const std::string& name = "") -> ParseSaveMenu& {
        const auto level = std::make_shared<PublishedLevel>();
        level->ownId = "made here";
        level->SetId(id), level->SetName(name);
        auto& menu = ParseSaveMenu::Create(level, [] {}, [](std::string) {});
        Run(0.5);
        return menu;
    };
    const auto field = [](ParseSaveMenu& menu, const char* name) { return menu.Root()->Find<doc::TextField>(name); };
    ParseSaveMenu& first = open();
    field(first, "level-description")->Set("A long story");
    first.Close();
    Run(0.5);
    ParseSaveMenu& second = open();
    EXPECT_EQ(field(second, "level-description")->Value(), "A long story");
    field(second, "revision-note")->Set("With ramps");
    static_cast<Behaviour&>(second).OnApplicationQuit();
    DestroyNow(&second.GetObject());
    ParseSaveMenu& third = open();
    EXPECT_EQ(field(third, "revision-note")->Value(), "With ramps");
    third.Close();
    Run(0.5);
    // Meanwhile the player has saved the level, so the game has sent a copy to the account.
    ParseSaveMenu& fourth = open("canyon", "Mud Park");
    EXPECT_EQ(field(fourth, "level-description")->Value(), "A long story");
    EXPECT_EQ(field(fourth, "level-name")->Value(), "Mud Park") << "the player hasn't written another name";
    EXPECT_NE(fourth.Root()->Find<doc::Dropdown>("season")->Value(), "All-time") << "it has no scores to keep";
    fourth.Close();
    Run(0.5);
}

TEST_F(LevelStore, WhatWasWrittenForUploadingAModeStaysUntilItIsThere) {
    LogIn("anna");
    using Words = std::array<std::string, 3>;
    const auto open = [](std::optional<std::string> uploadedId = {}) -> GameModeUploadDialog& {
        GameModeUploadDialog::Script script;
        script.id = "tag", script.name = "Tag", script.uploadedId = uploadedId;
        auto& dialog = GameModeUploadDialog::Open(script, {});
        Run(0.5);
        return dialog;
    };
    const auto field = [](GameModeUploadDialog& dialog, const char* name) -> doc::TextField& {
        return *dialog.Root()->Find<doc::TextField>(name);
    };
    const auto words = [&](GameModeUploadDialog& dialog) {
        return Words{field(dialog, "gu-name").Value(), field(dialog, "gu-description").Value(),
                     field(dialog, "gu-tags").Value()};
    };
    GameModeUploadDialog& first = open();
    field(first, "gu-description").Set("Catch them all");
    first.Root()->Find<doc::Button>("gu-private")->clicked.Raise();
    first.Close();
    Run(0.5);
    GameModeUploadDialog& second = open();
    EXPECT_EQ(words(second), (Words{"Tag", "Catch them all", ""}));
    EXPECT_TRUE(second.Root()->Find("gu-private")->Has("chosen")) << "or it would go to everybody";
    field(second, "gu-tags").Set("fun");
    static_cast<Behaviour&>(second).OnApplicationQuit();
    DestroyNow(&second.GetObject());

    // The mode is in the store meanwhile, under another name. What the player hasn't written follows that.
    const std::string record =
        Object("CommunityGameMode", "mode",
               R"(,"Name":"Mud Tag","Description":"Old","Kind":"mode","Owner":)" + Object("_User", "anna"));
    replies_ = {Result(record), Result(R"({"objectId":"mode","version":2})")};
    GameModeUploadDialog& third = open("mode");
    EXPECT_EQ(words(third), (Words{"Mud Tag", "Catch them all", "fun"}));
    third.Root()->Find<doc::Button>("gu-upload")->clicked.Raise();
    Run(1);
    GameModeUploadDialog& fourth = open();
    EXPECT_EQ(words(fourth), (Words{"Tag", "", ""}));
    fourth.Close();
    Run(0.5);
}

// The store keeps no older versions.
TEST_F(LevelStore, AModeOnlyReplacesWhatItHasGoneOnFromUnlessItsMakerAgrees) {
    LogIn("anna");
    const struct {
        const char* what;
        std::string source, edition;
        int version;
        std::optional<std::string> uploadedId;
        bool isAsked;
    } cases[] = {{"the level was left without saving after the upload", "first", "", 0, {}, true},
                 {"the same, but nothing has changed", "better", "", 0, {}, false},
                 {"made from the latest", "best", "e4", 4, "mode", false},
                 {"made from an earlier one", "best", "e3", 4, "mode", true},
                 {"an older game knew the latest", "best", "", 4, "mode", false},
                 {"an older game knew an earlier one", "best", "", 3, "mode", true}};
    const std::string record = Object(
        "CommunityGameMode", "mode",
        R"(,"Name":"Tag","Kind":"mode","Source":"better","Version":4,"edition":"e4","Owner":)" + Object("_User", "anna"));
    for (const auto& each : cases) {
        replies_.clear();
        if (!each.uploadedId) replies_.push_back(Result(R"({"SaveCommunityGameMode":[{"id":"mode","ownId":"made here"}]})"));
        replies_.push_back(Result(record));
        replies_.push_back(Result(R"({"objectId":"mode","version":5})"));
        GameModeUploadDialog::Script script;
        script.id = "tag", script.name = "Tag", script.source = each.source, script.ownId = "made here";
        script.uploadedId = each.uploadedId, script.uploadedVersion = each.version, script.edition = each.edition;
        const Ref<GameModeUploadDialog> dialog = &GameModeUploadDialog::Open(script, {});
        Run(0.5);
        dialog->Root()->Find<doc::Button>("gu-upload")->clicked.Raise();
        Run(1);
        EXPECT_EQ(replies_.size() == 1, each.isAsked) << each.what;
        for (PopupDialog* popup : engine::Find::All<PopupDialog>()) popup->Close();
        if (dialog) dialog->Close();
        Run(0.5);
    }
}

TEST_F(LevelStore, ModerationKeepsWhatTheServerSays) {
    const auto level = Canyon(R"(,"IsHidden":true)");
    replies_ = {Refuses(141), Result("false")};
    EXPECT_FALSE(Await(level->SetHidden(false, {}, {})).Success());
    EXPECT_TRUE(level->IsHidden());
    EXPECT_TRUE(Await(level->SetHidden(true, {}, {})).Success());
    EXPECT_FALSE(level->IsHidden());
}

TEST_F(LevelStore, AskingForTheLatestRevisionHidesNoOlderOnes) {
    const auto level = Canyon();
    const std::string newer = Object("Revision", "new"), older = Object("Revision", "old");
    replies_ = {Result("[" + newer + "]"), Result("[" + newer + "," + older + "]")};
    EXPECT_EQ(Await(level->GetLatestRevision()).Value()->Id(), "new");
    EXPECT_EQ(Await(level->GetRevisions(25)).Value().front()->Id(), "old");
    EXPECT_EQ(Await(level->GetRevisions(50)).Value().size(), 2u);
    EXPECT_EQ(requests_.size(), 2u);
    EXPECT_FALSE(Await(level->FetchLevelDataFromRevision("old")).Success());  // this revision has no file
    EXPECT_FALSE(Await(level->FetchLevelDataFromRevision("unknown")).Success());
    EXPECT_FALSE(level->activeRevision);
}

TEST_F(LevelStore, AllRevisionsCanBeReachedThoughTheServerGivesAHundredAtMost) {
    const auto page = [](int newest, int oldest) {
        std::string list;
        for (int number = newest; number >= oldest; number--)
            list += (list.empty() ? "" : ",") + Object("Revision", std::to_string(number));
        return Result("[" + list + "]");
    };
    const auto level = Canyon(), other = Canyon();
    replies_ = {page(103, 4), page(3, 1)};
    const auto all = Await(level->GetRevisions(125));
    EXPECT_EQ(all.Value().size(), 103u);
    EXPECT_EQ(all.Value().front()->Id(), "1");
    replies_ = {page(103, 4), page(103, 79)};
    EXPECT_EQ(Await(other->GetRevisions(125)).Value().size(), 100u) << "an older server begins anew";
}

TEST_F(LevelStore, AStrangerDownloadsThePublishedRevision) {
    const auto level = Canyon();
    WebReply archive = Says("");
    archive.body = ParseUtil::CompressData(Says("ramps").body, "levelData.bytes");
    replies_ = {
        Result(Object(
            "Revision", "r1",
            R"(,"binaryExists":true,"binaryFile":{"__type":"File","name":"r1.zip","url":"https://backend.test/r1.zip"})")),
        archive};
    LevelData data = Await(level->FetchLevelDataFromServerOrCache(false)).Value();
    EXPECT_TRUE(requests_.at(0).url.ends_with("GetLastPublishedLevelRevision"));
    EXPECT_EQ(data.format, LevelDataFormat::Binary);
    FileEntry entry;
    ASSERT_TRUE(data.reader.Next(entry));
    EXPECT_EQ(entry.stream, Says("ramps").body);
}

TEST_F(LevelStore, OnlyTheOwnerWhoEditsAsksForUnpublishedRevisions) {
    LogIn("anna");
    otherwise_ = Result("null");
    for (const bool play : {false, true}) {
        const auto level = Canyon(R"(,"Owner":)" + Object("_User", "anna"));
        level->useForTemplateOrPlay = play;
        EXPECT_FALSE(Await(level->FetchLevelDataFromServerOrCache(false)).Success());
        EXPECT_TRUE(requests_.at(0).url.ends_with(play ? "GetLastPublishedLevelRevision" : "GetRevisions"));
    }
}

TEST_F(LevelStore, AListSendsItsFiltersAndGoesOnPastAnEmptyPage) {
    const auto query = std::make_shared<FeaturedChallengesLevelQuery>(false);
    query->gameModeFilter = LevelQuery::FREESTYLE | LevelQuery::DRAGRACE;
    query->scripts = LevelQuery::Mods;
    replies_ = {Result(R"({"next_page":"2","levels":[)" + Object("PublishedLevel", "plain") + "]}"),
                Result(R"({"next_page":"","levels":[)" +
                       Object("PublishedLevel", "hard", R"(,"GameModeData":{"CHALLENGE":1})") + "]}")};
    const auto first = Await(query->Q({}, 8)).Value();
    EXPECT_TRUE(first.data.empty());
    const auto second = Await(query->Q(first.next, 8)).Value();
    EXPECT_EQ(second.data.at(0)->ContentObjectID(), "hard");
    EXPECT_FALSE(Await(query->Q(second.next, 8)).Success());
    EXPECT_EQ(requests_.size(), 2u);

    const Parse::Data sent = Sent();
    EXPECT_EQ(sent["pgToken"].Text(), "2");
    EXPECT_EQ(sent["scriptFilter"].Text(), "mod");
    EXPECT_EQ(sent["minTime"].To<DateTime>(), DateTime::FromUnix(0));
    EXPECT_EQ(sent["gameModes"], Parse::Data(List<std::string>{"FREESTYLE", "DRAGRACE"}));
}

TEST_F(LevelStore, ALevelsModesHaveTheNumbersOfTheListsFilters) {
    const auto level = Canyon(R"(,"GameModeData":{"SCRIPTED":1,"CHALLENGE":1,"FREESTYLE":4})");
    EXPECT_EQ(LevelQuery::GameModesOf(*level), (List<int>{LevelQuery::FREESTYLE, LevelQuery::SCRIPTED}));
}

TEST_F(LevelStore, ABadAnswerIsNoEmptyList) {
    const auto query = std::make_shared<RandomLevelQuery>(3.5f);
    for (const WebReply& reply : {Refuses(141), Result("{}"), Result(R"({"levels":[7]})")}) {
        replies_ = {reply};
        EXPECT_FALSE(Await(query->Q({}, 8)).Success());
    }
}

TEST_F(LevelStore, RatingsAreALevelsComments) {
    const auto level = Canyon();
    replies_ = {Result(R"({"count":12,"results":[)" + Object("Rating", "a", R"(,"Review":"Muddy")") + "]}")};
    const auto page = Await(level->GetCommentsWithCount(1, 0, {}, {})).Value();
    EXPECT_EQ(page.allCount, 12);
    EXPECT_EQ(page.data.at(0)->Text(), "Muddy");
}

TEST_F(LevelStore, ScoresAreShownAsTimesOrPoints) {
    const std::tuple<const char*, int, const char*> cases[] = {
        {"Drag", 0, "00.000"}, {"Floorislava", 65432, "01:05.432"}, {"drag", 1500, "1,500"}, {"Freestyle", 0, "0"}};
    for (const auto& [mode, score, shown] : cases) {
        Leaderboards entry;
        entry.SetAsServer("GameMode", mode);
        entry.SetAsServer("LevelScore", score);
        EXPECT_EQ(entry.DisplayScore(), shown);
    }
}

TEST_F(LevelStore, APostedScoreNamesTheBoardsThatWantItsReplay) {
    const auto level = Canyon();
    replies_ = {Refuses(141), Result(R"({"replayBoards":[1,"all","season"]})")};
    EXPECT_FALSE(Await(Leaderboards::PostCommunityLevelScore(level, 900, 1500, 3, "Freestyle")).Success());
    EXPECT_EQ(Await(Leaderboards::PostCommunityLevelScore(level, 900, 1500, 3, "Freestyle")).Value(),
              (Texts{"all", "season"}));
    EXPECT_EQ(Sent().Map().size(), 6u);
}

TEST_F(LevelStore, ACompletionIsPostedOnlyForSomebody) {
    const auto post = [&] {
        return Await(Leaderboards::PostLevelCompletion("league", nullptr, 0, {{"finish", true}}, 1, 2, 3, "Drag"));
    };
    EXPECT_TRUE(post().Success());
    EXPECT_TRUE(requests_.empty());
    LogIn("anna");
    replies_ = {Result(R"({"totalCleared":"2","unlockedNext":"true","newlyCleared":{"finish":true}})")};
    const LevelCompletionResult result = post().Value();
    EXPECT_EQ(result.totalCleared, 2);
    EXPECT_FALSE(result.unlockedNext);
    EXPECT_TRUE(result.newlyCleared.value().at("finish"));
}

TEST_F(LevelStore, AFixedEntryLeadsOnlyTheFirstPage) {
    const auto query = std::make_shared<PrependEntryQuery>(std::make_shared<AllLevelQuery>(), Canyon());
    otherwise_ = Result(R"({"next_page":"2","levels":[]})");
    const auto first = Await(query->Q({}, 8)).Value();
    EXPECT_EQ(first.data.size(), 1u);
    EXPECT_TRUE(Await(query->Q(first.next, 8)).Value().data.empty());
}

TEST_F(LevelStore, APreviewFallsBackToTheUnpublishedPictureAndRefusesWhatIsNone) {
    const auto level = Canyon(R"(,"Thumbnail":{"__type":"File","name":"draft.jpg","url":"https://backend.test/draft.jpg"})");
    otherwise_ = Says("no picture");
    EXPECT_FALSE(Await(level->GetImageAsync({})).Success());
    EXPECT_TRUE(requests_.empty());
    EXPECT_FALSE(Await(level->GetImageSource(true, false)->GetImageAsync({})).Success());
    EXPECT_TRUE(requests_.at(0).url.ends_with("draft.jpg"));
}

TEST_F(LevelStore, APreviewMayNotBeLargerThanABrowserNeeds) {
    for (const int width : {1280, 1281}) {
        const std::string name = std::to_string(width) + ".png";
        const auto level =
            Canyon(R"(,"Thumbnail":{"__type":"File","name":")" + name + R"(","url":"https://backend.test/)" + name + "\"}");
        const Bytes picture = WritePng({width, 4, Format::Colour, Bytes(std::size_t(width) * 4 * 4)});
        otherwise_ = Says(AsText(picture));
        EXPECT_EQ(Await(level->GetImageSource(true, false)->GetImageAsync({})).Success(), width == 1280);
    }
}

TEST_F(LevelStore, AnOwnerIsFetchedUntilHeIsKnown) {
    const auto level = Canyon(R"(,"Owner":{"__type":"Pointer","className":"_User","objectId":"anna"})");
    replies_ = {Refuses(101), Says(R"({"objectId":"anna","username":"Anna"})")};
    EXPECT_FALSE(Await(level->FetchOwnerAsync()).Success());
    for (int i = 0; i < 2; i++) EXPECT_TRUE(Await(level->FetchOwnerAsync()).Success());
    EXPECT_EQ(level->OwnerUsername(), "Anna");
    EXPECT_EQ(requests_.size(), 2u);
}

TEST_F(LevelStore, CommunityModesSkipWhatIsMalformedButASaveNeedsItsVersion) {
    replies_ = {
        Result(R"({"modes":[7,)" + Object("CommunityGameMode", "tag", R"(,"Files":[{"path":""},{"path":"a"}])") + "]}"),
        Result(R"({"versions":{"a":{"version":3},"b":4}})"), Result(R"({"objectId":"a"})")};
    const auto page = Await(CommunityGameMode::SearchAsync("mode", "", {}, "", "", 8)).Value();
    ASSERT_EQ(page.modes.size(), 1u);
    EXPECT_EQ(page.modes[0]->Files().size(), 1u);
    EXPECT_EQ(Await(CommunityGameMode::LatestVersionsAsync({"a", "b", "a"})).Value(),
              (std::map<std::string, int>{{"a", 3}}));
    EXPECT_EQ(Sent()["objectIds"].List().size(), 2u);
    EXPECT_FALSE(Await(CommunityGameMode::SaveAsync({})).Success());
    EXPECT_FALSE(Sent().Map().Has("scope"));
}

}  // namespace
}  // namespace game
