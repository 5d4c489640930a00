#include "game/data/store/database.h"

#include <algorithm>

#include "game/data/records/unlocks.h"
#include "game/data/store/levels.h"
#include "game/data/store/media.h"
#include "game/data/store/player.h"
#include "game/data/store/settings.h"
#include "game/data/store/trucks.h"
#include "game/data/store/upgrades.h"
#include "tests/engine/core/logged.h"
#include "tests/game/data/database_fixture.h"

using namespace engine;
using namespace game;
using namespace game::Database;

namespace {

TEST_F(DatabaseTest, ANewPlayerHasCashAndTheFirstLevel) {
    EXPECT_EQ(profile->cash(), 165000);
    ASSERT_EQ(FindUnlockedLevels().size(), 1u);
    EXPECT_EQ(FindUnlockedLevels()[0]->oid, 1);
    EXPECT_FALSE(IsTruckUnlocked(1));
    EXPECT_TRUE(IsTruckUnlocked(26));  // premium
    EXPECT_TRUE(EnsureSelectedTruckValid());
    EXPECT_TRUE(Truck(profile->truck)->isInApp);
}

TEST_F(DatabaseTest, KeepsCashAcrossRuns) {
    SpendCash(500, "7", "upgrade", "engine_1");
    EarnCash(2'000'000'000, "test");
    EarnCash(2'000'000'000, "test");  // more than the number can hold
    OpenAgain();
    EXPECT_EQ(profile->cash(), 2147483647);

    SetUnlockedTruck(1);
    profile->cash_ = -5;
    Save();
    OpenAgain();
    EXPECT_EQ(profile->cash(), 0);
}

TEST_F(DatabaseTest, SettingsHaveDefaults) {
    EXPECT_EQ(GetSystemProperty(SystemPropertyEnum::MusicVolume)->valFloat, 0.5f);
    EXPECT_EQ(GetSystemProperty(SystemPropertyEnum::SoundVolume)->valFloat, 1);
    SetSystemProperty(SystemPropertyEnum::SoundVolume, 0.3f);
    SetSystemProperty(SystemPropertyEnum::MultiplayerRegion, "eu");
    SetSystemProperty(SystemPropertyEnum::GhostMode, true);
    OpenAgain();
    EXPECT_EQ(GetSystemProperty(SystemPropertyEnum::SoundVolume)->valFloat, 0.3f);
    EXPECT_EQ(GetSystemProperty(SystemPropertyEnum::MultiplayerRegion)->valString, "eu");
    EXPECT_TRUE(GetSystemProperty(SystemPropertyEnum::GhostMode)->valBool);

    Close();
    EXPECT_FALSE(GetSystemProperty(SystemPropertyEnum::SoundVolume));
    SetSystemProperty(SystemPropertyEnum::SoundVolume, 0.9f);  // this setting isn't stored
    OpenAgain();
    EXPECT_EQ(GetSystemProperty(SystemPropertyEnum::SoundVolume)->valFloat, 0.3f);
}

TEST_F(DatabaseTest, ListsTheTrucksOfThePlayerFirst) {
    SetUnlockedTruck(9);
    SetUnlockedTruck(5);
    const TruckAssets trucks = TruckList();
    EXPECT_EQ(trucks[0]->oid, 9);
    EXPECT_EQ(trucks[1]->oid, 5);
    EXPECT_EQ(trucks[2]->oid, 1);
    EXPECT_EQ(UnlockedTrucks().size(), 39u);
    EXPECT_EQ(Trucks()[0]->oid, 49);  // the cheapest premium truck
}

TEST_F(DatabaseTest, DrawsCompetitors) {
    TruckAsset* const player = Truck(7);
    const TruckAssets trucks = Trucks(11, true, player);
    ASSERT_EQ(trucks.size(), 12u);
    EXPECT_EQ(trucks.back(), player);
    EXPECT_EQ(std::ranges::count(trucks, player), 1);
    EXPECT_EQ(Trucks(1000, false, player).size(), 126u - 7 - 1);  // all trucks that may compete, each once
}

TEST_F(DatabaseTest, FitsUpgrades) {
    const TruckAsset& ordinary = *Truck(7);
    for (const UpgradeAsset* upgrade : FindAttachedUpgrades(ordinary)) EXPECT_EQ(upgrade->index, 0);
    EXPECT_EQ(FindUnlockedUpgrades(ordinary).size(), 9u);
    EXPECT_EQ(FindTruckHorsePower(ordinary), 475 + 142 + 58);
    EXPECT_EQ(FindTruckMinHorsePower(ordinary), 475 + 142 + 58);
    EXPECT_EQ(FindTruckMaxHorsePower(&ordinary), 475 + 620 + 230);

    SetAttachedUpgrade(7, int(UpgradeType::Engine), 2);
    SetAttachedUpgrade(7, int(UpgradeType::Engine), 2);
    EXPECT_EQ(ObjectDb()->All<UpgradeAttached>().size(), 1u);
    EXPECT_EQ(ObjectDb()->All<UpgradeUnlocked>().size(), 1u);
    EXPECT_EQ(FindTruckHorsePower(ordinary), 475 + 329 + 58);
    EXPECT_EQ(FindTruckHorsePower(7), 475 + 329);
    AttachFullPowerUpgrades(7);
    EXPECT_EQ(FindTruckHorsePower(ordinary), FindTruckMaxHorsePower(&ordinary));

    const TruckAsset& premium = *Truck(71);
    EXPECT_EQ(FindAttachedUpgrade(int(UpgradeType::Engine), premium).index, 4);
    EXPECT_EQ(FindAttachedUpgrade(int(UpgradeType::Exhaust), premium).index, 0);  // doesn't create an upgrade
    EXPECT_EQ(FindUnlockedUpgrades(premium).size(), 49u);
}

TEST_F(DatabaseTest, TakesOffPartsThatThePlayerDoesNotOwn) {
    StoreObject(UpgradeAttached(7, 0, 0));
    StoreObject(UpgradeAttached(7, 1, 2));
    OpenAgain();
    ASSERT_EQ(ObjectDb()->All<UpgradeAttached>().size(), 1u);
    EXPECT_EQ(ObjectDb()->All<UpgradeAttached>().begin()->index, 0);
}

TEST_F(DatabaseTest, FindsItsFileAgainAfterASleep) {
    const Logged expected;
    profile->cash_ = 7;  // not saved
    RevalidateOnResume();
    EXPECT_EQ(profile->cash(), 7);
    EXPECT_FALSE(RevalidatePending());

    const Path elsewhere = folder_ / "elsewhere";
    std::filesystem::rename(DbPath(), elsewhere);
    RevalidateOnResume();
    EXPECT_TRUE(RevalidatePending());
    EXPECT_THROW(StoreObject(TruckUnlocked(1)), StoreError);
    EXPECT_TRUE(IsTruckUnlocked(1));  // the truck is waiting to be claimed
    std::filesystem::rename(elsewhere, DbPath());
    Save();
    EXPECT_FALSE(RevalidatePending());
    OpenAgain();
    EXPECT_TRUE(IsTruckUnlocked(1));
}

TEST_F(DatabaseTest, PlayersSeeOnlyTheirOwnMedia) {
    StorePosterAssignment("ann", "wall", "event", "url", "now");
    StorePosterAssignment("ann", "wall", "other", "url", "later");
    StorePosterAssignment("bob", "wall", "event", "url", "now");
    StorePosterAssignment("", "wall", "event", "url", "now");
    StoredReplay replay;
    replay.userId = "ann";
    StoreStoredReplay(replay);
    replay.name = "";  // an empty name differs from a missing one
    StoreStoredReplay(replay);
    OpenAgain();
    ASSERT_EQ(LoadPosterAssignments("ann").size(), 1u);
    EXPECT_EQ(LoadPosterAssignments("ann")[0].eventId, "other");
    ASSERT_EQ(LoadStoredReplays("ann").size(), 1u);
    EXPECT_EQ(LoadStoredReplays("ann")[0].name, "");
    DeletePosterAssignment("ann", "wall");
    EXPECT_TRUE(LoadPosterAssignments("ann").empty());
    EXPECT_EQ(LoadPosterAssignments("bob").size(), 1u);
    EXPECT_TRUE(LoadPosterAssignments("").empty());
}

}  // namespace
