#include "game/replay/library/sharing.h"
#include "engine/assets/files.h"
#include "game/data/store/careers.h"
#include "game/data/store/database.h"
#include "game/data/store/media.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/library/star.h"
#include "game/replay/library/surroundings.h"
#include "game/replay/library/sync.h"
#include "tests/game/online/online_test.h"
#include "tests/game/replay/sample_recording.h"

using namespace engine;

namespace game {
namespace {

using ReplayLibrary::ShareResult;
using ReplayLibrary::StoredReplay;

// Uses a stand-in for the server, which stores replays.
class ReplaySharingTest : public ScriptedBackendTest {
protected:
    ReplaySharingTest() {
        Await(Opened());
        LogIn("ann");
    }
    static Task<bool> Opened() {
        co_await Database::OpenAsync();
        co_return true;
    }

    StoredReplay Keep(const std::string& id, bool saved) {
        EXPECT_TRUE(ReplayLibrary::Store(SampleRecording(20, id), AsBytes("picture"), saved).Success());
        Settle();
        return *ReplayLibrary::Find(id);
    }
    void Settle() {
        Run(0.5);
        EXPECT_TRUE(Await(ReplayLibrary::SyncAsync()).Success());
    }
    int Calls(std::string_view function) const { return int(std::ranges::count(calls_, function)); }

    static void SignOut() {
        Parse::Client::Forget();
        Ownership::SetPlayer(Ownership::kMachine);
        ParseAccountAPI::OnLogout.Raise();
    }

    std::optional<WebReply> Serve(const WebRequest& request) {
        if (request.url.contains("/theirs")) {
            fetched_++;
            WebReply reply{.end = WebEnd::Ok, .status = 200};
            reply.body = theirs_->ToBytes();
            return reply;
        }
        if (request.url.contains("/files/") && std::exchange(signsOut_, false)) SignOut();
        if (request.url.contains("/files/") && std::exchange(deletes_, false))
            EXPECT_TRUE(ReplayLibrary::Delete(*ReplayLibrary::Find("run")).Success());
        if (request.url.contains("/files/") && refusesFiles_) return Refuses(refusesFiles_);
        if (request.url.contains("/files/")) return Says(R"({"name":"stored","url":"https://backend.test/stored"})", 200);
        const std::string function = request.url.substr(request.url.rfind('/') + 1);
        if (!function.contains("Replay") && !function.starts_with("RecordTos")) return {};
        calls_.push_back(function);
        if (isOff_) return Says("", 0);
        if (function == "RecordTosAcceptance_v1") return accepted_ = true, Says(R"({"result":null})");
        if (function == "GetMyReplays_v1")
            return Says(theirs_ ? R"({"result":{"replays":[{"objectId":")" + listedAs_ + R"(","pinned":)" +
                                      (hasStar_ ? "true" : "false") +
                                      (hasLevel_ ? R"(,"levelUrl":"https://backend.test/theirs")" : "") +
                                      R"(,"file":"theirs","name":"Best jump",
                                         "replayUrl":"https://backend.test/theirs","thumbnailUrl":"https://backend.test/theirs"}]}})"
                                : R"({"result":{"replays":[])" +
                                      (deleted_ ? R"(,"deleted":[")" + *deleted_ + "\"]" : std::string()) + "}}");
        if (function == "GetReplayByCode_v1" && expired_) return Refuses(101);
        if (function == "SaveReplay_v1") {
            const bool isPublic = AsText(request.body).contains(R"("public":true)");
            if (isPublic && !accepted_) return Says(R"({"result":{"tosRequired":true}})");
            if (isFull_) return Says(R"({"result":{"storageFull":true}})");
            copies_++;
            return Says(R"({"result":{"objectId":"copy)" + std::to_string(copies_) +
                        (isPublic ? R"(","code":"ABCD2345","shareUrl":"https://backend.test/replay"}})" : R"("}})"));
        }
        if (forgotten_) return Refuses(101);
        if (std::exchange(isCutElsewhere_, false))
            return Says(R"({"result":{"changedSince":true,"replayUrl":"https://backend.test/theirs","file":"newer"}})");
        if (isFull_ && AsText(request.body).contains(R"("pinned":true)")) return Says(R"({"result":{"storageFull":true}})");
        return Says(R"({"result":{"deleted":false,"code":"WXYZ6789","shareUrl":"https://backend.test/replay"}})");
    }

    std::vector<std::string> calls_;
    int copies_ = 0, fetched_ = 0;
    int refusesFiles_ = 0;  // the code with which each file is refused; 0: none is
    bool accepted_ = false, forgotten_ = false, expired_ = false, isOff_ = false, signsOut_ = false, deletes_ = false,
         isCutElsewhere_ = false, isFull_ = false;
    std::string listedAs_ = "old";
    bool hasStar_ = true;  // whether the listed replay has a star
    bool hasLevel_ = false;
    std::optional<std::string> deleted_;  // the id of a replay that the server remembers as deleted
    ReplayRecording::Shared theirs_;      // the content of a file on the server
    Subscription server_ = Web::Answer([this](const WebRequest& request) { return Serve(request); });
};

TEST_F(ReplaySharingTest, SavedReplaysHaveACopyThatFollowsThem) {
    EXPECT_EQ(Keep("recent", false).cloudId, "");
    EXPECT_EQ(Keep("saved", true).cloudId, "copy1");
    EXPECT_EQ(Calls("SaveReplay_v1"), 1);
    Settle();
    EXPECT_EQ(Calls("UpdateReplay_v1"), 0) << "nothing has changed";

    const auto edited = SampleRecording(20, "saved");
    edited->meta.edit.trimEnd = 0.5f;
    ASSERT_TRUE(ReplayLibrary::SaveEdits(*edited).Success());
    Settle();
    EXPECT_EQ(Calls("UpdateReplay_v1"), 1);
    EXPECT_FALSE(ReplayLibrary::IsUnsynced(*ReplayLibrary::Find("saved")));

    forgotten_ = true;  // the server has lost the replay, so it must be sent again
    edited->meta.edit.trimEnd = 0.6f;
    ASSERT_TRUE(ReplayLibrary::SaveEdits(*edited).Success());
    Settle();
    EXPECT_EQ(ReplayLibrary::Find("saved")->cloudId, "copy2");

    isOff_ = true;  // while the server can't delete the replay, it must stay here
    EXPECT_FALSE(Await(ReplayLibrary::DeleteAsync(*ReplayLibrary::Find("saved"))).Success());
    EXPECT_TRUE(ReplayLibrary::Contains("saved"));
    isOff_ = false;
    EXPECT_TRUE(Await(ReplayLibrary::DeleteAsync(*ReplayLibrary::Find("saved"))).Success());
    EXPECT_FALSE(ReplayLibrary::Contains("saved"));
}

TEST_F(ReplaySharingTest, WhatARestoredServerLacksIsSentAnewUnlessItWasDeletedElsewhere) {
    const std::string id = Keep("run", true).cloudId;
    for (const auto& [deleted, copies] : {std::pair(id, 1), {"another", 2}}) {
        deleted_ = deleted;
        // The list is requested once for each start and player.
        for (const char* next : {"bob", "ann"}) LogIn(next), Settle();
        EXPECT_EQ(copies_, copies);
    }
    EXPECT_TRUE(ReplayLibrary::IsSaved("run"));
}

TEST_F(ReplaySharingTest, WhoeverSignsInWhileAnotherPlayersReplayIsSentDoesNotGetIt) {
    signsOut_ = true;
    ASSERT_TRUE(ReplayLibrary::Store(SampleRecording(20, "anns"), AsBytes("picture"), true).Success());
    Run(3);
    EXPECT_FALSE(signsOut_);
    EXPECT_EQ(Calls("SaveReplay_v1"), 0);
    LogIn("ann");
    Settle();
    EXPECT_EQ(Calls("SaveReplay_v1"), 1);
}

TEST_F(ReplaySharingTest, WhatIsDeletedWhileItIsSentDoesNotStayOnTheServer) {
    deletes_ = true;
    ASSERT_TRUE(ReplayLibrary::Store(SampleRecording(20), AsBytes("picture"), true).Success());
    Settle();
    EXPECT_FALSE(ReplayLibrary::Contains("run"));
    EXPECT_EQ(Calls("SaveReplay_v1"), Calls("DeleteReplay_v1"));
    EXPECT_EQ(copies_, 1);
}

TEST_F(ReplaySharingTest, WhatAPlayerKeepsOfOthersHasItsDriverAndItsLevelAndSoHasACopy) {
    LogIn("ben");
    StoredReplay bens = Keep("run", false);
    bens.keptLevel = "forest";
    Database::StoreStoredReplay(bens);
    LogIn("ann");
    ASSERT_FALSE(ReplayLibrary::Contains("run"));
    ASSERT_TRUE(ReplayLibrary::Store(SampleRecording(20), AsBytes("picture")).Success());
    ASSERT_TRUE(ReplayLibrary::Duplicate(*ReplayLibrary::Find("run")).Success());
    EXPECT_EQ(ReplayLibrary::List().size(), 2u);
    for (const StoredReplay& row : ReplayLibrary::List()) EXPECT_EQ(row.by + " " + row.keptLevel, "ben forest");

    theirs_ = SampleRecording(20, "shared");
    const auto shared = Await(ReplayLibrary::DownloadAsync("https://backend.test/theirs", "Carl")).Value();
    EXPECT_EQ(ReplayLibrary::Store(shared, AsBytes("picture")).Value().by, "Carl");
}

TEST_F(ReplaySharingTest, ACodeComesAfterConsentAndIsMadeAnewWhenItIsLost) {
    const StoredReplay replay = Keep("run", false);
    EXPECT_EQ(Await(ReplayLibrary::ShareAsync(replay)).Value(), ShareResult::TermsRequired);
    EXPECT_EQ(ReplayLibrary::Find("run")->code, "");
    ASSERT_TRUE(Await(ReplayLibrary::AcceptTermsAsync()).Success());
    ASSERT_TRUE(Await(ReplayLibrary::ShareAsync(replay)).Success());
    EXPECT_EQ(ReplayLibrary::Find("run")->code, "ABCD2345");

    ASSERT_TRUE(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("run"))).Success());
    EXPECT_EQ(copies_, 1) << "the code still works";
    expired_ = true;
    ASSERT_TRUE(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("run"))).Success());
    EXPECT_EQ(ReplayLibrary::Find("run")->code, "WXYZ6789");
    EXPECT_EQ(copies_, 1) << "the copy outlives its code";
    forgotten_ = true;
    ASSERT_TRUE(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("run"))).Success());
    EXPECT_EQ(copies_, 2);

    ReplayLibrary::SetSaved(*ReplayLibrary::Find("run"), true);
    ASSERT_TRUE(ReplayLibrary::IsUnsynced(*ReplayLibrary::Find("run")));
    isOff_ = true;
    EXPECT_FALSE(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("run"))).Success());
}

TEST_F(ReplaySharingTest, NothingThatComesFromElsewhereReplacesWhatIsHere) {
    const auto edited = SampleRecording(20, "mine");
    edited->meta.edit.trimEnd = 0.5f;
    ASSERT_TRUE(ReplayLibrary::Store(edited, AsBytes("picture"), true).Success());
    Settle();
    LogIn("bob");
    Settle();
    theirs_ = SampleRecording(20, "mine");
    theirs_->meta.eventId = "show";
    LogIn("ann");
    Settle();  // the server offers to restore an older copy
    EXPECT_GT(fetched_, 0);
    EXPECT_EQ(ReplayLibrary::Find("mine")->editHash, ReplayLibrary::EditHash(*edited));

    const auto downloaded = [this] {
        return Await(ReplayLibrary::DownloadAsync("https://backend.test/theirs", "Ben")).Value()->meta;
    };
    EXPECT_NE(downloaded().id, "mine");
    EXPECT_EQ(downloaded().eventId, "show");
    ASSERT_TRUE(ReplayLibrary::Store(SampleRecording(20, "show"), AsBytes("picture")).Success());
    EXPECT_EQ(downloaded().eventId, "") << "or it would become a round of the player's own show";
    LogIn("bob");
    EXPECT_NE(downloaded().id, "mine") << "players of one machine share a folder";
}

TEST_F(ReplaySharingTest, NamesAndCutsFollowFromAnotherMachineAndOfTwoCutsBothStay) {
    const auto cut = [](float trimEnd) {
        const auto run = SampleRecording(20, "run");
        run->meta.edit.trimEnd = trimEnd;
        return ReplayRecording::FromBytes(run->ToBytes()).Value();  // as the editor gets it after loading
    };
    const auto trimOf = [](const StoredReplay& row) { return ReplayLibrary::Load(row).Value()->meta.edit.trimEnd; };
    listedAs_ = Keep("run", true).cloudId;
    theirs_ = cut(0.5f);
    for (const char* next : {"bob", "ann"}) LogIn(next), Settle();  // the list is requested once for each start and player
    EXPECT_EQ(ReplayLibrary::Find("run")->name, "Best jump");
    EXPECT_EQ(trimOf(*ReplayLibrary::Find("run")), 0.5f);
    EXPECT_EQ(Calls("UpdateReplay_v1"), 0);

    theirs_ = cut(0.6f), isCutElsewhere_ = true;
    ASSERT_TRUE(ReplayLibrary::SaveEdits(*cut(0.7f)).Success());
    Settle();
    std::map<std::string, float> cuts;
    for (const StoredReplay& row : ReplayLibrary::List()) cuts[ReplayLibrary::DisplayName(row)] = trimOf(row);
    EXPECT_EQ(cuts, (std::map<std::string, float>{{"Best jump", 0.6f}, {"Best jump (2)", 0.7f}}));

    theirs_ = cut(0.65f), isCutElsewhere_ = true;  // the cut came from this machine, but the server's answer was lost
    ASSERT_TRUE(ReplayLibrary::SaveEdits(*cut(0.65f)).Success());
    Settle();
    EXPECT_FALSE(isCutElsewhere_);
    EXPECT_EQ(ReplayLibrary::List().size(), 2u);
}

TEST_F(ReplaySharingTest, OnlySoManyFavouritesComeByThemselves) {
    theirs_ = SampleRecording(20, "run");
    const Path others = ReplayLibrary::Folder() / "others.krbr";
    Files::Replace(others, AsBytes("a film"));
    std::filesystem::resize_file(others, uint64_t(5) << 30);  // takes no room
    LogIn("bob"), Settle();
    EXPECT_EQ(fetched_, 0);
    EXPECT_TRUE(std::filesystem::exists(others));
    std::filesystem::remove(others);
    listedAs_.assign(20'000, 'x');  // such texts would fill the save store
    for (const char* next : {"ann", "bob"}) LogIn(next), Settle();
    EXPECT_EQ(fetched_, 0);
    listedAs_ = "old";
    for (const char* next : {"ann", "bob"}) LogIn(next), Settle();
    EXPECT_TRUE(ReplayLibrary::Contains("run"));
}

TEST_F(ReplaySharingTest, AFavouriteComesToANewMachineWithItsLevel) {
    theirs_ = SampleRecording(20, "run");
    hasLevel_ = true;
    LogIn("bob"), Settle();
    const auto row = ReplayLibrary::Find("run");
    ASSERT_TRUE(row && row->saved);
    EXPECT_EQ(ReplayLibrary::DisplayName(*row), "Best jump");
    EXPECT_NE(row->keptLevel, "");
    EXPECT_FALSE(ReplayLibrary::IsUnsynced(*row));
}

TEST_F(ReplaySharingTest, AStarFollowsFromAnotherMachineUnlessItKeepsAFilmHere) {
    listedAs_ = Keep("run", true).cloudId;
    theirs_ = SampleRecording(20, "run");
    const auto startAnew = [this] {
        for (const char* next : {"bob", "ann"}) LogIn(next), Settle();
    };
    for (const bool hasStar : {false, true}) {
        hasStar_ = hasStar;
        startAnew();
        EXPECT_EQ(ReplayLibrary::IsSaved("run"), hasStar);
    }
    EXPECT_EQ(Calls("UpdateReplay_v1"), 0) << "the other machine has told the server";

    ReplayLibrary::Rename(*ReplayLibrary::Find("run"), "");  // the other machine's name for it would keep it, too
    Settle();
    for (std::size_t i = 0; i < ReplayLibrary::RecentLimit; i++) Keep("later" + std::to_string(i), false);
    hasStar_ = false;
    startAnew();
    EXPECT_TRUE(ReplayLibrary::IsSaved("run")) << "21 without a star are one too many";
    EXPECT_EQ(ReplayLibrary::List().size(), ReplayLibrary::RecentLimit + 1);
}

TEST_F(ReplaySharingTest, AFilmThatOnlyItsStarKeepsIsDeletedOnlyAfterAQuestion) {
    Keep("old", true);
    int done = 0;
    const auto removeStar = [&](const char* answer) {
        ReplayLibrary::RemoveStar("old", [&] { done++; });
        return Popups(answer).size();
    };
    EXPECT_EQ(removeStar("confirm"), 0u);
    EXPECT_EQ(done, 1);
    ASSERT_TRUE(ReplayLibrary::Contains("old")) << "it is among the latest";
    ASSERT_TRUE(ReplayLibrary::SetSaved(*ReplayLibrary::Find("old"), true).Success());

    for (std::size_t i = 0; i < ReplayLibrary::RecentLimit; i++) Keep("later" + std::to_string(i), false);
    EXPECT_EQ(removeStar("deny"), 1u);
    EXPECT_TRUE(ReplayLibrary::IsSaved("old"));
    EXPECT_EQ(removeStar("confirm"), 1u);
    RunUntil([&] { return done == 2; });
    EXPECT_FALSE(ReplayLibrary::Contains("old"));
}

TEST_F(ReplaySharingTest, WhatSomebodyHasNamedCutOrSharedIsNeverDeletedByItself) {
    accepted_ = true;
    for (const char* id : {"named", "cut", "shared", "driven"}) Keep(id, false);
    ReplayLibrary::Rename(*ReplayLibrary::Find("named"), "My best jump ever");
    EXPECT_TRUE(ReplayLibrary::IsSaved("named")) << "so it is also in the account";
    ASSERT_TRUE(ReplayLibrary::SaveEdits(*SampleRecording(20, "cut"), true).Success());
    ASSERT_EQ(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("shared"))).Value(), ShareResult::Shared);
    for (const char* id : {"named", "cut"})  // without its star, as older versions of the game left the former
        ASSERT_TRUE(ReplayLibrary::SetSaved(*ReplayLibrary::Find(id), false).Success());

    for (std::size_t i = 0; i < ReplayLibrary::RecentLimit; i++) Keep("later" + std::to_string(i), false);
    for (const char* id : {"named", "cut", "shared"}) EXPECT_TRUE(ReplayLibrary::Contains(id)) << id;
    EXPECT_FALSE(ReplayLibrary::Contains("driven"));
}

TEST_F(ReplaySharingTest, AFavouriteForWhichTheServerHasNoRoomIsSentOnceAnotherMakesSome) {
    const auto find = [](const char* id) { return *ReplayLibrary::Find(id); };
    Keep("first", true);
    isFull_ = true;
    EXPECT_TRUE(ReplayLibrary::FoundNoRoom(Keep("second", true)));
    EXPECT_FALSE(ReplayLibrary::FoundNoRoom(find("first")));
    for (const std::size_t told : {1, 0}) EXPECT_EQ(Popups().size(), told), Settle();
    isFull_ = false;
    ASSERT_TRUE(ReplayLibrary::SetSaved(find("first"), false).Success());
    Settle();
    EXPECT_EQ(find("second").cloudId, "copy2");
    EXPECT_FALSE(ReplayLibrary::FoundNoRoom(find("second")));

    isFull_ = true;
    ASSERT_TRUE(ReplayLibrary::SetSaved(find("first"), true).Success());
    Settle();
    EXPECT_TRUE(ReplayLibrary::FoundNoRoom(find("first"))) << "the copy that the server still has may go at any time";
    EXPECT_EQ(Popups().size(), 1u);
    listedAs_ = find("first").cloudId, hasStar_ = false;
    theirs_ = SampleRecording(20, "first");
    for (const char* next : {"bob", "ann"}) LogIn(next), Settle();
    EXPECT_TRUE(ReplayLibrary::IsSaved("first")) << "the server's list knows nothing of the star";
    isFull_ = false;
    Settle();
    EXPECT_FALSE(ReplayLibrary::IsUnsynced(find("first")));
}

TEST_F(ReplaySharingTest, WhatTheServersDiskDoesNotTakeIsToldAndSentOnceThereIsRoom) {
    Keep("first", true);
    for (const int code : {130, 155}) {  // the disk has no room; that was all for today
        refusesFiles_ = code;
        const auto cut = SampleRecording(20, "first");
        cut->meta.edit.trimEnd = float(code) / 1000;
        ASSERT_TRUE(ReplayLibrary::SaveEdits(*cut).Success());  // what can't be sent either holds up nothing
        const std::string id = "with " + std::to_string(code);
        EXPECT_TRUE(ReplayLibrary::FoundNoRoom(Keep(id, true)));
        ASSERT_EQ(Popups().size(), 1u);
        refusesFiles_ = 0;
        Run(3600);  // the pause after a failure
        Settle();
        EXPECT_NE(ReplayLibrary::Find(id)->cloudId, "");
        EXPECT_FALSE(ReplayLibrary::IsUnsynced(*ReplayLibrary::Find("first")));
    }
}

TEST_F(ReplaySharingTest, ARunOnALevelThatNobodyElseHasGetsNoCode) {
    accepted_ = true;
    const auto run = SampleRecording(20);
    run->meta.levelKind = "community", run->meta.publishedLevelId = "draft";
    for (const char* revision : {"", "first"}) {
        run->meta.revisionId = revision;
        ASSERT_TRUE(ReplayLibrary::Store(run, AsBytes("picture"), false).Success());
        EXPECT_EQ(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("run"))).Value(),
                  *revision ? ShareResult::Shared : ShareResult::LevelNotPublished);
    }
}

TEST_F(ReplaySharingTest, WhatAPlayerMakesOfTheMachinesReplaysIsTheirOwn) {
    const auto signOut = [] {
        SignOut();
        Run(0.5);  // other requests are sent at the same time
    };
    signOut();
    const auto run = SampleRecording(20, "run");
    ASSERT_TRUE(ReplayLibrary::Store(run, AsBytes("picture")).Success());
    LogIn("ann");
    EXPECT_TRUE(ReplayLibrary::Contains("run"));
    run->meta.edit.trimEnd = 0.5f;
    ASSERT_TRUE(ReplayLibrary::SaveEdits(*run, true).Success());
    EXPECT_TRUE(ReplayLibrary::IsSaved("run")) << "a film that was cut by hand stays";
    EXPECT_EQ(ReplayLibrary::List().size(), 1u);
    for (const bool hasStar : {false, true}) {  // the player decides whether the replay keeps its star
        ASSERT_TRUE(ReplayLibrary::SetSaved(*ReplayLibrary::Find("run"), hasStar).Success());
        ASSERT_TRUE(ReplayLibrary::SaveEdits(*run, true).Success());
        EXPECT_EQ(ReplayLibrary::IsSaved("run"), hasStar);
    }

    Parse::Client::Forget();  // as when the server is off
    EXPECT_TRUE(ReplayLibrary::IsSaved("run"));
    signOut();
    ASSERT_TRUE(ReplayLibrary::Contains("run"));
    EXPECT_FALSE(ReplayLibrary::IsSaved("run"));
    EXPECT_NE(ReplayLibrary::Load(*ReplayLibrary::Find("run")).Value()->meta.edit.trimEnd, 0.5f);
}

// She signs out without a thought, and works on.
TEST_F(ReplaySharingTest, WhatGotANameAndACutWhileItsPlayerWasSignedOutHasThemInTheAccountToo) {
    const auto run = SampleRecording(20, "run");
    const auto work = [&](const char* name, float trimEnd) {
        run->meta.edit.trimEnd = trimEnd;
        ASSERT_TRUE(ReplayLibrary::SaveEdits(*run, true).Success());
        ReplayLibrary::Rename(*ReplayLibrary::Find("run"), name);
    };
    const auto signIn = [&] {
        {
            RecordStore machines(Database::DbPath().parent_path() / "Careers" / Ownership::kMachine);
            Database::CareerOwner left;
            left.accounts = {"ann"};
            GameEntities::Profile player;
            if (machines.All<GameEntities::Profile>().empty()) machines.Put(player);
            Database::Put(machines, left);
        }
        LogIn("ann");
        Settle();
    };
    ASSERT_TRUE(ReplayLibrary::Store(run, AsBytes("picture"), true).Success());
    float trimEnd = 0.1f;
    for (const char* name : {"Best jump", "Best jump ever", "Best jump"}) {
        SignOut();
        Run(0.5);  // other requests are sent at the same time
        ASSERT_TRUE(ReplayLibrary::MakeOwn(*ReplayLibrary::FindAnybodys("run")).Success());
        work(name, trimEnd += 0.1f);
        signIn();
        const StoredReplay own = *ReplayLibrary::Find("run");
        EXPECT_EQ(own.userId, "ann");
        EXPECT_EQ(own.name, name);
        EXPECT_EQ(own.cloudName, name) << "her account has it";
        EXPECT_EQ(ReplayLibrary::Load(own).Value()->meta.edit.trimEnd, trimEnd);
    }
    work("Hers", 0.8f);
    signIn();
    EXPECT_EQ(ReplayLibrary::Find("run")->name, "Hers") << "that is newer";
    EXPECT_EQ(ReplayLibrary::List().size(), 1u);
}

TEST_F(ReplaySharingTest, ACopyOfSomebodysReplayIsNotShared) {
    accepted_ = true;
    Keep("run", true);
    ASSERT_TRUE(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("run"))).Success());
    ASSERT_TRUE(ReplayLibrary::Find("run")->shared);
    LogIn("ben");
    Careers::copied.Raise("ann");  // he continues her career
    const StoredReplay copy = *ReplayLibrary::Find("run");
    EXPECT_EQ(copy.userId, "ben");
    EXPECT_FALSE(copy.shared);
    EXPECT_EQ(copy.code + copy.url, "");
    ASSERT_TRUE(ReplayLibrary::Delete(copy).Success());
    LogIn("ann");
    EXPECT_TRUE(ReplayLibrary::Find("run")->shared);
    EXPECT_TRUE(ReplayLibrary::IsAvailable(*ReplayLibrary::Find("run"))) << "each has a file of their own";
}

TEST_F(ReplaySharingTest, ReplaysThatADamagedStoreHasForgottenComeBackAndStay) {
    for (const char* id : {"first", "second"}) Database::DeleteStoredReplay(Keep(id, false));
    ASSERT_FALSE(ReplayLibrary::Contains("first"));
    ReplayLibrary::ListStrays();
    for (std::size_t i = 0; i <= ReplayLibrary::RecentLimit; i++) Keep("run" + std::to_string(i), false);
    for (const char* id : {"first", "second"}) {
        ASSERT_TRUE(ReplayLibrary::Contains(id));
        EXPECT_EQ(ReplayLibrary::Find(id)->levelName, "Quarry");
        EXPECT_TRUE(ReplayLibrary::Load(*ReplayLibrary::Find(id)).Success());
    }
    ReplayLibrary::ListStrays();
    EXPECT_EQ(ReplayLibrary::List().size(), ReplayLibrary::RecentLimit + 2) << "none is there twice";
}

// The level as it was then, and a picture of the player's own.
TEST_F(ReplaySharingTest, WhatTwoReplaysShowStaysUntilBothAreDeleted) {
    const Path chosen = Application::Info().persistent / "mine.png";
    Files::Replace(chosen, WritePng(Image{.width = 8, .height = 4, .bytes = Bytes(8 * 4 * 4)}));
    const std::string picture = Await(ImportedMedia::ImportImageAsync(chosen)).Value();
    for (const char* id : {"first", "second"}) {
        const auto run = SampleRecording(20, id);
        run->meta.edit.overlays.emplace_back().media = picture;
        StoredReplay row = ReplayLibrary::Store(run, {}).Value();
        ReplaySurroundings::TakeLevel(row, AsBytes("level"));
        Database::StoreStoredReplay(row);
    }
    const StoredReplay second = *ReplayLibrary::Find("second");
    const auto hasLevel = [&] { return Await(ReplaySurroundings::LevelToSend(second)).has_value(); };
    ASSERT_TRUE(Await(ReplayLibrary::DeleteAsync(*ReplayLibrary::Find("first"))).Success());
    EXPECT_TRUE(ImportedMedia::MediaPath(picture));
    EXPECT_TRUE(hasLevel());
    ASSERT_TRUE(Await(ReplayLibrary::DeleteAsync(second)).Success());
    EXPECT_FALSE(ImportedMedia::MediaPath(picture));
    EXPECT_FALSE(hasLevel());
}

TEST_F(ReplaySharingTest, AClockThatWasSetBackDeletesNothing) {
    for (int i = 0; i < 25; i++) {
        const auto run = SampleRecording(20, "run" + std::to_string(i));
        run->meta.createdUtc = i < 20 ? "2031-05-02T12:00:00Z" : "2031-05-01T12:00:00Z";
        ASSERT_TRUE(ReplayLibrary::Store(run, {}).Success());
        EXPECT_TRUE(ReplayLibrary::Contains(run->meta.id));
    }
    const auto latest = SampleRecording(20, "latest");
    latest->meta.createdUtc = DateTime::Now().Text();
    ASSERT_TRUE(ReplayLibrary::Store(latest, {}).Success());
    EXPECT_EQ(ReplayLibrary::List().size(), ReplayLibrary::RecentLimit);
    EXPECT_EQ(ReplayLibrary::List().front().replayId, "latest") << "at the end, nobody would look for it";
}

}  // namespace
}  // namespace game
