#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <random>

#include "engine/assets/files.h"
#include "game/data/records/profile.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/record_store.h"

using namespace engine;
using namespace game;

namespace {

// Memory that the killed process shares with the test.
struct Told {
    std::atomic<int> begun, done;
};

// Saves the states 1, 2, 3 ... for ever. Each consists of the profile and ten trucks, some of which it renames or replaces.
[[noreturn]] void SaveForEver(const Path& folder, Told& told) {
    RecordStore store(folder);
    Profile profile = store.First<Profile>([](const Profile&) { return true; }).value_or(Profile());
    for (;;) {
        told.begun = ++profile.cash_;
        profile.name.assign(profile.cash_ % 7 * 3000, 'x');  // so that the file grows and shrinks
        const auto old = store.All<TruckUnlocked>();
        for (const TruckUnlocked& truck : old) store.Remove(truck);
        for (int i = 0; i < 10; i++) {
            TruckUnlocked truck(profile.cash_);
            if (i % 2 && !old.empty()) truck.oid = (old.begin() + i)->oid;
            store.Put(truck);
        }
        store.Put(profile);
        store.Flush();
        told.done = profile.cash_;
    }
}

TEST(Kill, LeavesTheOldStateOrTheNewOne) {
    Types::Start();
    const Path folder = Files::In(std::filesystem::temp_directory_path(), "kill_test_" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    void* const shared = mmap(nullptr, sizeof(Told), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    Told& told = *new (shared) Told{};
    std::mt19937 random(7);

    for (int round = 0; round < 100; round++) {
        const pid_t child = fork();
        if (child == 0) SaveForEver(folder, told);
        if (const bool whileItOpens = round % 3 == 0; whileItOpens) usleep(random() % 20'000);
        else {
            for (const int former = told.done; told.done == former;) usleep(50);
            usleep(random() % 2'000);
        }
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);

        RecordStore store(folder);
        store.Check();
        const auto profile = store.First<Profile>([](const Profile&) { return true; });
        const int state = profile ? profile->cash() : 0;
        ASSERT_TRUE(state == told.begun || state == told.done) << state << " of " << told.begun;
        told.begun = told.done = state;  // the process may have been killed before it could report the state
        const auto trucks = store.All<TruckUnlocked>();
        ASSERT_EQ(trucks.size(), state ? 10u : 0u);
        for (const TruckUnlocked& truck : trucks) ASSERT_EQ(truck.truck, state);
    }
    EXPECT_GT(told.done, 60);
    std::filesystem::remove_all(folder);
}

}  // namespace
