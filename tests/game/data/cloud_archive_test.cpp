#include "game/data/store/cloud_archive.h"

#include "engine/assets/files.h"
#include "engine/assets/zip.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/records/results.h"
#include "game/data/records/truck_state.h"
#include "game/data/records/unlocks.h"
#include "game/data/records/waiting.h"
#include "game/data/store/media.h"
#include "game/data/store/player.h"
#include "game/data/store/settings.h"
#include "game/data/store/truck_damage.h"
#include "tests/engine/core/logged.h"
#include "tests/game/data/database_fixture.h"

using namespace engine;
using namespace game;
using namespace game::Database;

namespace {

class CloudArchiveTest : public DatabaseTest {
protected:
    CloudArchiveTest() {
        for (int truck : {3, 5}) StoreObject(TruckUnlocked(truck));
        Delete(*ObjectDb()->All<TruckUnlocked>().begin());  // so that the other truck's OID isn't the first one
        SaveTruckDamage(5, {});
        profile->cash_ = 4711;
        Save();
    }
};

TEST_F(DatabaseTest, ACareerThatHasJustBegunCanBeSavedAndLoaded) {
    const auto archive = Await(GetZippedDatabaseAsync());
    ASSERT_TRUE(archive);
    EXPECT_EQ(Await(LookIntoArchive(*archive)).value_or(CareerFacts()).cash, kStarterCash);
}

TEST_F(CloudArchiveTest, BringsTheStoreBackWithItsOIDs) {
    const auto archive = Await(GetZippedDatabaseAsync());
    ASSERT_TRUE(archive);

    profile->cash_ = 1;
    StoreObject(TruckUnlocked(7));
    StoreObject(*profile);
    EXPECT_TRUE(Await(CreateDatabaseFromZip(*archive)));
    EXPECT_EQ(profile->cash(), 4711);
    const auto trucks = ObjectDb()->All<TruckUnlocked>();
    ASSERT_EQ(trucks.size(), 1u);
    EXPECT_EQ(trucks.begin()->truck, 5);
    EXPECT_EQ(trucks.begin()->oid, 2);
    EXPECT_FALSE(GetTruckDamage(5));
}

TEST_F(CloudArchiveTest, AnOlderCareerTakesNobodysReplaysAndPostersAway) {
    const auto film = [](const char* user, const char* id) {
        StoredReplay replay;
        replay.userId = user, replay.replayId = id;
        StoreStoredReplay(replay);
    };
    film("ann", "old");
    film("bob", "elsewhere");
    StorePosterAssignment("bob", "door", "event", "", "");
    const auto archive = Await(GetZippedDatabaseAsync());
    DeleteStoredReplay(LoadStoredReplays("ann").at(0));
    DeleteStoredReplay(LoadStoredReplays("bob").at(0));
    DeletePosterAssignment("bob", "door");
    film("ann", "new");
    StorePosterAssignment("ann", "door", "event", "", "");

    ASSERT_TRUE(Await(CreateDatabaseFromZip(*archive)));
    ASSERT_EQ(LoadStoredReplays("ann").size(), 1u);
    EXPECT_EQ(LoadStoredReplays("ann")[0].replayId, "new");
    EXPECT_EQ(LoadStoredReplays("bob").size(), 1u);  // Bob has nothing on this machine that could be lost
    EXPECT_EQ(LoadPosterAssignments("ann").size(), 1u);
    EXPECT_TRUE(LoadPosterAssignments("bob").empty()) << "he has taken it down since";
}

TEST_F(CloudArchiveTest, OptionsAndWhatWaitsForTheServerStayAsTheyAre) {
    const auto run = [](const char* id) {
        KeptLeagueRun run;
        run.id = id;
        StoreObject(run);
    };
    SetSystemProperty(SystemPropertyEnum::SoundVolume, 0.1f);
    run("answered since");
    const auto archive = Await(GetZippedDatabaseAsync());
    Delete(*ObjectDb()->All<KeptLeagueRun>().begin());
    run("waits");
    SetSystemProperty(SystemPropertyEnum::SoundVolume, 0.7f);

    ASSERT_TRUE(Await(CreateDatabaseFromZip(*archive)));
    EXPECT_EQ(GetSystemProperty(SystemPropertyEnum::SoundVolume)->valFloat, 0.7f);
    const auto runs = ObjectDb()->All<KeptLeagueRun>();
    ASSERT_EQ(runs.size(), 1u);
    EXPECT_EQ(runs.begin()->id, "waits");
}

TEST_F(CloudArchiveTest, ACareerThatAFriendsServerHasFilledIsSavedWithoutWhatItBrought) {
    const auto look = [](int truck, std::size_t size) {
        RewardInfo reward;
        reward.truckOID = truck;
        for (unsigned number = 1; reward.data.size() < size;)  // can't be compressed
            reward.data.push_back(std::byte((number = number * 1664525 + 1013904223) >> 24));
        ReplaceObject(reward);
    };
    look(5, 5000);
    look(2000, 9 << 20);
    for (int truck : {5, 2000}) StoreObject(UpgradeUnlocked(truck, 0, 1));
    const auto archive = Await(GetZippedDatabaseAsync());
    ASSERT_TRUE(archive);
    EXPECT_LT(archive->size(), 1u << 20);
    ASSERT_TRUE(Await(CreateDatabaseFromZip(*archive)));
    EXPECT_EQ(profile->cash(), 4711);
    EXPECT_TRUE(GetTruckReward(5));
    EXPECT_EQ(ObjectDb()->All<UpgradeUnlocked>().size(), 1u);
}

// A trigger in a stranger's file would run at every save, for as long as the file is used.
class ForeignStoreTest : public CloudArchiveTest {
protected:
    static constexpr const char* kTrap = R"(
        CREATE VIEW Forever(x) AS WITH RECURSIVE r(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM r) SELECT x FROM r;
        CREATE TRIGGER Bomb AFTER INSERT ON Records BEGIN DELETE FROM Records WHERE type = 'TruckUnlocked'; END;
    )";
    static void SetTrap(const Path& folder) { Sqlite(folder / RecordStore::kFile, Sqlite::Mode::Write).Run(kTrap); }

    void ExpectAllAndNothingElse() {
        StoreObject(*profile);
        EXPECT_EQ(profile->cash(), 4711);
        OpenAgain();
        EXPECT_EQ(ObjectDb()->All<TruckUnlocked>().size(), 1u);
        Sqlite db(DbPath() / RecordStore::kFile, Sqlite::Mode::Read);
        Sqlite::Query others(db, "SELECT count(*) FROM sqlite_master WHERE tbl_name <> 'Records' OR type = 'trigger'");
        ASSERT_TRUE(others.Next());
        EXPECT_EQ(others.Int(0), 0);
    }
};

TEST_F(ForeignStoreTest, OfAFriendsSavedGameOnlyRecordsComeAlong) {
    const Path made = folder_ / "made";
    std::filesystem::create_directories(made);
    RecordStore::Create(made, RecordStore::Export(DbPath(), ""));
    SetTrap(made);
    ZipWriter archive;
    archive.Add(RecordStore::kFile, *Files::Read(made / RecordStore::kFile));
    profile->cash_ = 1;
    ASSERT_TRUE(Await(CreateDatabaseFromZip(archive.Finish())));
    ExpectAllAndNothingElse();
}

TEST_F(ForeignStoreTest, AStoreThatAnOlderGameTookOverIsMadeAnew) {
    Close();
    SetTrap(DbPath());
    OpenAgain();
    ExpectAllAndNothingElse();
}

TEST_F(CloudArchiveTest, LeavesTheStoreAloneWhenTheArchiveIsBad) {
    const Logged expected;
    Bytes good = *Await(GetZippedDatabaseAsync());
    const Bytes half(good.begin(), good.begin() + std::ssize(good) / 2);
    ZipWriter leadsOut, holdsNoStore;
    leadsOut.Add("../records.sqlite", AsBytes("x"));
    holdsNoStore.Add(RecordStore::kFile, AsBytes("x"));
    for (const Bytes& archive : {Bytes(), Bytes(100), half, leadsOut.Finish(), holdsNoStore.Finish()}) {
        EXPECT_FALSE(Await(CreateDatabaseFromZip(archive)));
        EXPECT_TRUE(Opened());
        EXPECT_EQ(profile->cash(), 4711);
        EXPECT_TRUE(GetTruckDamage(5));
    }
}

}  // namespace
