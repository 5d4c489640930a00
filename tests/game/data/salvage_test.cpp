#include "game/data/store/salvage.h"

#include <algorithm>
#include <fstream>
#include <map>

#include "engine/assets/files.h"
#include "game/data/records/truck_state.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/player.h"
#include "tests/game/data/database_fixture.h"

using namespace engine;
using namespace game;
using namespace game::Database;

namespace {

class SalvageTest : public DatabaseTest {
protected:
    static constexpr int kTrucks = 2000;

    SalvageTest() {
        std::vector<TruckUnlocked> trucks;
        for (int truck = 1; truck <= kTrucks; truck++) trucks.emplace_back(truck);
        DamageInfo damage;  // large enough for several pages of the file
        damage.truckOID = 7;
        damage.meshState.assign(30'000, std::byte(7));
        StoreObjects(trucks, damage);
    }

    static Path File() { return DbPath() / RecordStore::kFile; }
    static void Write(std::size_t from, std::string_view bytes) {
        std::fstream file(File(), std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(std::streamoff(from)) << bytes;
    }
    static void Overwrite(std::size_t from, std::size_t size) {
        std::string noise(size, 0);
        for (std::size_t i = 0; i < size; i++) noise[i] = char(i * 37 + 11);
        Write(from, noise);
    }
    int Backups() const {
        return int(std::ranges::count_if(std::filesystem::directory_iterator(folder_),
                                         [](const auto& entry) { return entry.path().extension() == ".zip"; }));
    }
};

// A damaged page must only lose the records that are on it.
TEST_F(SalvageTest, FindsWhatLiesOnSoundPages) {
    Close();
    const std::vector<StoredRecord> all = Salvage(File());
    EXPECT_EQ(all.size(), std::size_t(kTrucks) + 2);  // the trucks, the damage and the level
    std::map<std::pair<std::string, int>, Bytes> known;
    for (const StoredRecord& record : all) known[{record.type, record.oid}] = record.data;
    const Bytes sound = *Files::Read(File());
    const std::size_t pages = sound.size() / 4096;
    ASSERT_GT(pages, 50u);
    for (std::size_t page = 0; page < pages; page++) {
        Overwrite(page * 4096, 4096);
        const std::vector<StoredRecord> rest = Salvage(File());
        EXPECT_GE(rest.size(), all.size() - 60) << page;
        for (const StoredRecord& record : rest) {
            const auto same = known.find({record.type, record.oid});
            ASSERT_NE(same, known.end()) << page;
            // The damage is spread over many pages, so it may be incomplete.
            if (record.type != "DamageInfo") ASSERT_EQ(record.data, same->second) << page;
        }
        Write(page * 4096, AsText(sound).substr(page * 4096, 4096));
    }
}

// If this record were restored, there would be no number left for the next one, and each new record would overwrite it.
TEST_F(SalvageTest, LeavesOutARecordBehindWhichNoneHasRoom) {
    const Path copy = folder_ / "copy";
    std::filesystem::create_directories(copy);
    RecordStore::Create(
        copy, std::vector<StoredRecord>{{"TruckUnlocked", 7, "", Bytes(9)}, {"TruckUnlocked", INT_MAX, "", Bytes(9)}});
    const std::vector<StoredRecord> found = Salvage(copy / RecordStore::kFile);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0].oid, 7);
}

// The process was killed before the log was merged into the database file.
TEST_F(SalvageTest, KnowsWhatIsStillInTheLog) {
    const Path copy = folder_ / "copy.sqlite";
    profile->cash_ = 4711;
    SaveProfile();
    std::filesystem::copy_file(File(), copy);
    std::filesystem::copy_file(File().string() + "-wal", copy.string() + "-wal");
    const std::vector<StoredRecord> found = Salvage(copy);
    const auto saved = std::ranges::find(found, "Profile", &StoredRecord::type);
    ASSERT_NE(saved, found.end());
    EXPECT_EQ(FromBinary<Profile>(saved->data).cash_, 4711);
}

// The database itself would ignore everything behind the damage without a warning.
TEST_F(SalvageTest, WhatWasWrittenBehindADamageInTheLogIsThere) {
    const Path log = File().string() + "-wal", kept = folder_ / "kept";
    for (int cash = 1; cash <= 20; cash++) profile->cash_ = cash, SaveProfile();
    EXPECT_FALSE(IsLogDamaged(File()));
    std::filesystem::create_directories(kept);
    for (const Path& file : {File(), log}) std::filesystem::copy_file(file, kept / file.filename());
    Close();
    for (const Path& file : {File(), log}) Files::Replace(file, *Files::Read(kept / file.filename()));
    const std::size_t size = std::filesystem::file_size(log);
    std::fstream(log, std::ios::in | std::ios::out | std::ios::binary).seekp(std::streamoff(size / 2))
        << std::string(3000, 'x');
    OpenAgain();
    EXPECT_EQ(profile->cash(), 20);
    EXPECT_GE(ObjectDb()->All<TruckUnlocked>().size(), std::size_t(kTrucks) - 140) << "but for those on two pages";
    EXPECT_EQ(Backups(), 1);
}

TEST_F(SalvageTest, MendsADamagedStoreAndKeepsIt) {
    profile->cash_ = 4711;
    Save();
    Close();
    Overwrite(0, 200);  // destroys the header, so the file isn't a database any more
    OpenAgain();
    EXPECT_EQ(profile->cash(), 4711);
    EXPECT_EQ(ObjectDb()->All<TruckUnlocked>().size(), std::size_t(kTrucks));
    EXPECT_EQ(ObjectDb()->WithKey<DamageInfo>("7").at(0).meshState.size(), 30'000u);
    EXPECT_EQ(Backups(), 1);

    Close();
    Overwrite(5 * 4096, 4096);  // destroys a page in the middle
    OpenAgain();
    EXPECT_GE(ObjectDb()->All<TruckUnlocked>().size(), std::size_t(kTrucks) - 60);
}

// After a crash, the database file may be missing while its log is still there.
TEST_F(SalvageTest, MakesNoNewFileBesideAnOldLog) {
    profile->cash_ = 4711;
    SaveProfile();
    const Path log = File().string() + "-wal", kept = folder_ / "log";
    std::filesystem::copy_file(log, kept);
    Close();
    std::filesystem::remove(File());
    std::filesystem::rename(kept, log);
    OpenAgain();
    EXPECT_EQ(profile->cash(), 4711);
    EXPECT_EQ(Backups(), 1);
}

TEST_F(SalvageTest, BeginsAnewOnlyWhenNothingIsLeft) {
    Close();
    std::filesystem::resize_file(File(), 0);
    OpenAgain();
    EXPECT_EQ(profile->cash(), 165000);
    EXPECT_EQ(ObjectDb()->All<SystemEvent>().begin()->evt, "database_recreated");
    EXPECT_EQ(Backups(), 1);
}

}  // namespace
