#include <sqlite3.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>

#include "engine/core/log.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/careers.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "tests/engine/core/logged.h"
#include "tests/game/data/database_fixture.h"

using namespace engine;
using namespace game;
using namespace game::Database;

namespace {

bool diskIsFull = false;

ssize_t WriteIfThereIsRoom(int file, const void* bytes, size_t size, off_t at) {
    if (!diskIsFull) return pwrite(file, bytes, size, at);
    errno = ENOSPC;
    return -1;
}

// The database asks for the free room before every write. The test replaces that answer.
class DiskFullTest : public DatabaseTest {
protected:
    DiskFullTest() {
        sqlite3_vfs* const system = sqlite3_vfs_find(nullptr);
        for (const char* call : {"pwrite", "pwrite64"})
            system->xSetSystemCall(system, call, reinterpret_cast<sqlite3_syscall_ptr>(&WriteIfThereIsRoom));
        dialogs_ = Log::Listen(ListenOn::AnyThread, [this](const LogEntry& entry) {
            shown_ += entry.message.find("is your internal disk full") != std::string::npos;
        });
    }
    ~DiskFullTest() override {
        diskIsFull = false;
        sqlite3_vfs* const system = sqlite3_vfs_find(nullptr);
        system->xSetSystemCall(system, nullptr, nullptr);
    }

    static Task<bool> MainMenuOpens() {
        co_await Careers::FollowPlayer(true);
        co_return true;
    }

    int shown_ = 0;

private:
    Subscription dialogs_;
};

TEST_F(DiskFullTest, TellsThePlayerOnceAndKeepsWhatHeDid) {
    SetUnlockedTruck(1);
    diskIsFull = true;
    SetUnlockedTruck(2);
    SpendCash(1000, "2", "truck", "");
    SetUnlockedTruck(3);
    Frame();
    EXPECT_EQ(shown_, 1);
    EXPECT_TRUE(IsTruckUnlocked(2));
    EXPECT_TRUE(Await(MainMenuOpens()));

    diskIsFull = false;
    StoreObject(*profile);
    OpenAgain();
    EXPECT_TRUE(IsTruckUnlocked(1) && IsTruckUnlocked(2) && IsTruckUnlocked(3));
    EXPECT_EQ(profile->cash(), 164000);
}

TEST_F(DiskFullTest, LeavesTheOldStateToTheNextRun) {
    SetUnlockedTruck(1);
    diskIsFull = true;
    SetUnlockedTruck(2);
    Close();
    diskIsFull = false;
    OpenAgain();
    EXPECT_TRUE(IsTruckUnlocked(1));
    EXPECT_FALSE(IsTruckUnlocked(2));
}

TEST_F(DiskFullTest, MendsADamagedStoreOnlyWhenThereIsRoom) {
    const Logged expected;
    SetUnlockedTruck(1);
    Close();
    std::fstream(DbPath() / RecordStore::kFile, std::ios::in | std::ios::out) << "no database any more";
    diskIsFull = true;
    const Task<> opening = OpenAsync();
    for (int frame = 0; frame < 60 && !opening.Done(); frame++) Frame();
    EXPECT_FALSE(Opened());
    EXPECT_EQ(shown_, 1);
    diskIsFull = false;
    OpenAgain();
    EXPECT_TRUE(IsTruckUnlocked(1));
}

}  // namespace
