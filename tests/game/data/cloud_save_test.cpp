#include "game/data/store/cloud_save_controller.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "game/data/livery/needed_pictures.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/careers.h"
#include "game/data/store/cloud_archive.h"
#include "game/data/store/player.h"
#include "game/data/store/recovery.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/needed_files.h"
#include "game/framework/platform/native_platform.h"
#include "game/framework/saving/serialization_helper.h"
#include "game/online/backend/account_platform.h"
#include "game/online/backend/ownership.h"
#include "tests/engine/core/logged.h"
#include "tests/game/data/database_fixture.h"
#include "tests/game/online/cloud_stand_in.h"

using namespace engine;
using namespace game;

namespace {

// Ann is signed in, and a stand-in for the backend stores what she saves.
class CloudSaveTest : public DatabaseTest {
protected:
    using Map = Parse::Map;
    using Saves = std::map<std::string, Bytes>;

    CloudSaveTest() {
        NativePlatform::ofGame = &platform_;
        CloudSaveController::mayAutoSave = [](bool) { return true; };
        CloudStandIn::Install([this](const std::string& name, const Map& parameters) { return Answer(name, parameters); });
        CloudStandIn::SignIn("ann");
        Run(0.1);
        Database::StoreObject(GameEntities::TruckUnlocked(5));  // a player without a truck would get the money for one
        Careers::Claim();
    }
    ~CloudSaveTest() override {
        NativePlatform::ofGame = nullptr;
        CloudSaveController::mayAutoSave = {};
    }

    static void SetCash(int cash) {
        Database::profile->cash_ = cash;
        Database::SaveProfile();
    }
    static int CashIn(const Bytes& archive) { return Await(Database::LookIntoArchive(archive)).value().cash; }

    // The money in a saved game of the account. The name is without this machine's part.
    int Saved(const std::string& name) {
        for (const auto& [stored, archive] : saves_)
            if (stored.starts_with(name + ".")) return CashIn(archive);
        return -1;
    }

    // Loads a saved game.
    static bool Restore(const std::string& name, const char* answer = "confirm") {
        return Answering(answer, CloudSaveController::RestoreAsync({name, {}, {}, {}}));
    }
    // The player presses the same button at all questions.
    static bool Answering(const char* answer, Task<bool> task) {
        bool restored = false;
        const Task<> restoring = Keep(std::move(task), &restored);
        for (int i = 0; i < 300 && !restoring.Done(); ++i) {
            Run(0.05);
            for (PopupDialog* popup : Find::All<PopupDialog>())
                if (popup->IsWired() && !popup->IsClosing() && popup->Root()->Find(answer)) popup->Press(answer);
        }
        EXPECT_TRUE(restoring.Done());
        for (PopupDialog* popup : Find::All<PopupDialog>()) popup->Close();
        return restored;
    }

    Saves saves_;
    int uploads_ = 0;  // for the day
    bool isFull_ = false, hasNoRoom_ = false;
    std::string refused_;  // saved games with this text in their name are refused

    static Task<bool> Sent() {
        co_await SendWaitingSaves();
        co_return true;
    }

private:
    static Task<> Keep(Task<bool> task, bool* result) { *result = co_await std::move(task); }
    static Task<Response<Map>> Slowly(Response<Map> answer) {
        co_await Frames(20);
        co_return answer;
    }
    Task<Response<Map>> Answer(const std::string& function, const Map& parameters) {
        const std::string& name = parameters["name"].Text();
        if (function == "LoadSavedGame" && saves_.contains(name)) return Slowly(Map{{"data", saves_[name]}});
        if (function == "ListSavedGames") {
            std::vector<Parse::Data> all;
            for (const auto& save : saves_) all.push_back(Map{{"name", save.first}});
            return Slowly(Map{{"saves", all}});
        }
        if (function == "DeleteSavedGame") return saves_.erase(name), Slowly(Map());
        if (function == "SaveGame" && hasNoRoom_ && name.contains(refused_))
            return Slowly(Parse::Fault(119, "Delete one to save another."));
        if (function != "SaveGame" || isFull_) return Slowly(Response<Map>::Failure());
        saves_[name] = parameters["data"].To<Bytes>().value();
        if (name.contains("day.")) uploads_++;
        return Slowly(Map{{"saved", true}});
    }

    NativePlatform platform_{std::make_shared<AccountPlatform>()};
};

TEST_F(CloudSaveTest, SeveralChangesAreOneCopyAndTheNewestIsTheLast) {
    for (int cash : {1, 2, 3}) SetCash(cash), CloudSaveController::RequestPurchaseSave();
    Run(1.2);                                                // the first upload has started
    SetCash(4), CloudSaveController::RequestPurchaseSave();  // the second save must not overtake it
    Run(6);
    EXPECT_EQ(uploads_, 2);
    EXPECT_EQ(Saved(CloudSaveController::GetDaySlotFilename()), 4);
    CloudSaveController::RequestPurchaseSave();
    Run(4);
    EXPECT_EQ(uploads_, 2) << "nothing had changed";
}

TEST_F(CloudSaveTest, ASaveComesBackAndWhatItReplacesIsKept) {
    SetCash(888);
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    const std::string manual = CloudSaveController::GetTodayManualSaveFilename();
    SetCash(5);
    EXPECT_FALSE(Restore(manual, "deny"));
    EXPECT_EQ(Database::profile->cash(), 5) << "they have thought better of it";
    EXPECT_TRUE(Restore(manual));
    EXPECT_EQ(Database::profile->cash(), 888);
    EXPECT_EQ(Saved(CloudSaveController::GetDaySlotFilename()), 5);
}

TEST_F(CloudSaveTest, ThereIsOneSaveByHandADayAndItsPlayerDecidesWhich) {
    const auto save = [](const char* answer) { return Answering(answer, CloudSaveController::ManualSaveToCloudAsync()); };
    SetCash(888);
    ASSERT_TRUE(save("no question"));
    EXPECT_TRUE(save("no question")) << "nothing has changed";
    SetCash(5);
    EXPECT_FALSE(save("deny"));
    EXPECT_EQ(Saved(CloudSaveController::GetTodayManualSaveFilename()), 888);
    EXPECT_TRUE(save("confirm"));
    EXPECT_EQ(Saved(CloudSaveController::GetTodayManualSaveFilename()), 5);

    Database::SaveTruckReward(5, ToBinary(PropertyMaps{{"ai_tyre", {{"eventObjectId", "skulls"}}}}), false);
    EXPECT_TRUE(save("confirm"));
    Database::DeleteRewardInfoForTruck(5);
    const std::string skulls = CacheKeys::AiKtx2("skulls");
    EXPECT_TRUE(NeededFiles::Has(skulls)) << "the saved game has them";
    EXPECT_TRUE(Await(CloudSaveController::DeleteAsync(CloudSaveController::GetTodayManualSaveFilename())));
    EXPECT_FALSE(NeededFiles::Has(skulls));
}

// As after an update from a version of the game that noted nothing.
TEST_F(CloudSaveTest, WhatOnlyAWaitingCareerOrASavedGameWearsStays) {
    Parse::Client::Forget();
    Ownership::SetPlayer(Ownership::kMachine);
    Careers::Claim();
    SetCash(888);
    const auto wear = [](const char* tyres) {
        Database::SaveTruckReward(5, ToBinary(PropertyMaps{{"ai_tyre", {{"eventObjectId", tyres}}}}), false);
    };
    const auto noted = [] {
        Database::NoteNeedsOfCopiesHere().Forget();
        Run(0.5);
        return std::pair(NeededFiles::Has(CacheKeys::AiKtx2("saved")), NeededFiles::Has(CacheKeys::AiKtx2("waiting")));
    };
    wear("saved");
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    wear("waiting");
    const Task<> waits = Careers::Park();
    while (!waits.Done()) Frame();
    Database::DeleteRewardInfoForTruck(5);
    NeededFiles::ForgetOthers("", {});

    EXPECT_EQ(noted(), std::pair(true, true));
    EXPECT_TRUE(Await(CloudSaveController::DeleteAsync(CloudSaveController::GetTodayManualSaveFilename())));
    EXPECT_EQ(noted(), std::pair(false, true));
}

// The player loads the wrong career, then another one. The career that was open at first must still be available, once. The
// server protects those of an account in the same way.
TEST_F(CloudSaveTest, LoadsInARowLoseNothing) {
    Parse::Client::Forget();
    Ownership::SetPlayer(Ownership::kMachine);
    Careers::Claim();
    SetCash(200);
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    SetCash(555'555);
    for (int i = 0; i < 4; i++) {
        EXPECT_TRUE(Restore(CloudSaveController::GetTodayManualSaveFilename()));
        EXPECT_TRUE(Await(CloudSaveController::AutoSaveToCloudAsync(true)) || i > 0)
            << "it has the name of what was replaced";
    }
    std::multiset<int> kept;
    for (const CloudSaveMetadata& save : Await(NativePlatform::ofGame->GetCloudSaves()))
        if (save.name.starts_with("AUTO_SAVE_REPLACED"))
            kept.insert(CashIn(*Await(NativePlatform::ofGame->LoadFromCloud(save.name, {}))));
    EXPECT_EQ(kept, std::multiset{555'555});
}

// A career that can't be read must not replace its copy on the server.
TEST_F(CloudSaveTest, ALostCareerIsNotSavedUntilThePlayerHasChosen) {
    Database::Close();
    std::filesystem::resize_file(Database::DbPath() / RecordStore::kFile, 0);
    OpenAgain();
    ASSERT_TRUE(Database::LostCareer());
    EXPECT_TRUE(std::filesystem::exists(*Database::LostCareer()));
    Database::StoreObject(GameEntities::TruckUnlocked(5));  // makes the career look worth saving
    EXPECT_FALSE(Await(CloudSaveController::AutoSaveToCloudAsync(true)));
    EXPECT_FALSE(Await(CloudSaveController::SaveNowAsync(false))) << "as when the window is closed";
    Database::BeginAnew();
    EXPECT_TRUE(Await(CloudSaveController::AutoSaveToCloudAsync(true)));
}

TEST_F(CloudSaveTest, NobodyGetsTheCareerOfAnotherPlayer) {
    // Saves Ann's career, but only a moment later.
    const Task<bool> saving = CloudSaveController::AutoSaveToCloudAsync(true);
    CloudStandIn::SignIn("ben");
    Run(6);
    EXPECT_TRUE(saves_.empty());
    EXPECT_FALSE(Await(CloudSaveController::ManualSaveToCloudAsync())) << "he has signed in during a drive";
    EXPECT_TRUE(saves_.empty());
    const Task<bool> following = Careers::FollowPlayer();
    for (int i = 0; i < 300 && !following.Done(); ++i) {
        Run(0.05);
        for (PopupDialog* popup : Find::All<PopupDialog>())
            if (popup->IsWired() && !popup->IsClosing() && popup->Root()->Find("deny"))
                popup->Press("deny");  // the career isn't his
    }
    EXPECT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
}

// "~" stands before the owner of what is saved here, and a server can give its own saved games any name.
TEST_F(CloudSaveTest, AServerListsNothingThatAnotherPlayerHasSavedHere) {
    for (const char* name : {"AUTO_SAVE_Monday~ben", "AUTO_SAVE_Monday~", "CAREER~ben", "AUTO_SAVE_Monday.pc"})
        saves_[name] = Bytes(500);
    const auto listed = Await(ListAccountSaves());
    ASSERT_EQ(listed.size(), 1u);
    EXPECT_EQ(listed[0].name, "AUTO_SAVE_Monday.pc");
}

TEST_F(CloudSaveTest, NothingIsReplacedByADamagedSaveOrWithoutACopy) {
    SetCash(888);
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    saves_["damaged.pc"] = Bytes(500);
    SetCash(5);
    EXPECT_FALSE(Restore("damaged.pc"));
    EXPECT_FALSE(Restore("missing.pc"));
    EXPECT_EQ(Database::profile->cash(), 5);
}

// The server is away for a while.
TEST_F(CloudSaveTest, WhatIsSavedWithoutItsServerGoesThereLater) {
    SetCash(888);
    isFull_ = true;
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    EXPECT_TRUE(saves_.empty());
    SetCash(5);
    Await(Sent());
    EXPECT_TRUE(saves_.empty());
    isFull_ = false;
    Await(Sent());
    EXPECT_EQ(Saved(CloudSaveController::GetTodayManualSaveFilename()), 888);
    EXPECT_EQ(Await(NativePlatform::ofGame->GetCloudSaves()).size(), 1u) << "it lies there only";
}

TEST_F(CloudSaveTest, OneThatIsRefusedHoldsUpNoOther) {
    const Logged expected;
    isFull_ = true;
    SetCash(5000), CloudSaveController::RequestPurchaseSave(), Run(4);
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    isFull_ = false, hasNoRoom_ = true, refused_ = "MANUAL";
    Await(Sent());
    EXPECT_EQ(Saved(CloudSaveController::GetDaySlotFilename()), 5000);
    EXPECT_EQ(Saved(CloudSaveController::GetTodayManualSaveFilename()), -1);
    hasNoRoom_ = false;
    Await(Sent());
    EXPECT_EQ(Saved(CloudSaveController::GetTodayManualSaveFilename()), 5000);
}

TEST_F(CloudSaveTest, AServerThatWasPutBackGetsTheOpenCareerAgain) {
    using enum CloudSaveController::InAccount;
    const auto save = [] { CloudSaveController::RequestPurchaseSave(), Run(4); };
    SetCash(5000), save();
    EXPECT_EQ(CloudSaveController::Reached(), Now);
    saves_.clear();
    Await(ListAccountSaves(*Database::CareerHere()));
    EXPECT_EQ(CloudSaveController::Reached(), Never);
    save();
    EXPECT_EQ(Saved(CloudSaveController::GetDaySlotFilename()), 5000);
    EXPECT_EQ(CloudSaveController::Reached(), Now);
}

// The game saves by itself, so otherwise the player would never notice.
TEST_F(CloudSaveTest, WhoeverHasTooManySavedGamesReadsSoOnce) {
    const Logged expected;
    hasNoRoom_ = true;
    int told = 0;
    for (int cash : {1000, 2000}) {
        SetCash(cash), CloudSaveController::RequestPurchaseSave();
        Run(4);
        for (PopupDialog* popup : Find::All<PopupDialog>()) told++, popup->Close();
        Run(1);
    }
    EXPECT_EQ(told, 1);
    hasNoRoom_ = false;
    Await(Sent());
    EXPECT_EQ(Saved(CloudSaveController::GetDaySlotFilename()), 2000);
}

}  // namespace
