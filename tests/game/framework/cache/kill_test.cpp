#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include <charconv>
#include <fstream>
#include <thread>

#include "engine/assets/files.h"
#include "engine/core/random.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

// Another process writes to the cache as fast as it can, and is killed at random moments.
namespace game {
namespace {

using namespace engine;

constexpr int kKeys = 6;

CacheEntry EntryFor(int number, CacheTier tier = CacheTier::Persistent) {
    return FileCache::Get(tier, CacheKeys::LevelDraft(std::to_string(number % kKeys)));
}

// Large contents, so that the process is usually killed while it writes.
std::string ContentOf(int number) {
    return std::to_string(number) + " " + std::string(std::size_t(2 + number % 3) << 20, char('a' + number % 26));
}
int NumberIn(std::string_view content) {  // -1: the content is incomplete
    int number = -1;
    std::from_chars(content.data(), content.data() + content.size(), number);
    return number >= 0 && content == ContentOf(number) ? number : -1;
}

void StartIn(const Path& folder) {
    Application::Start(
        {.headless = true, .pictures = false, .persistent = folder, .cache = folder / "temporary", .deviceId = "a device"});
}

int LastWritten(const Path& folder) {
    std::ifstream progress(folder / "progress");
    int last = -1;
    while (progress >> last) {
    }
    return last;
}

// Runs in the process that is killed. As a normal test, it does nothing.
TEST(KilledProgram, WritesToTheCache) {
    if (!getenv("CACHE_FOLDER")) return;
    const Path folder = getenv("CACHE_FOLDER");
    StartIn(folder);
    std::ofstream progress(folder / "progress", std::ios::app);
    for (int number = LastWritten(folder) + 1;; number++) {
        const CacheEntry entry = EntryFor(number, number % 3 ? CacheTier::Persistent : CacheTier::Temporary);
        entry.WriteBytes(AsBytes(ContentOf(number)));
        FileCache::Promote(entry.key);
        progress << number << std::endl;
    }
}

void RunAndKill(const Path& folder, int milliseconds) {
    const std::string where = "CACHE_FOLDER=" + folder.string();
    const char* const arguments[] = {"test", "--gtest_filter=KilledProgram.WritesToTheCache", "--gtest_brief=1", nullptr};
    const char* const environment[] = {where.c_str(), "ASAN_OPTIONS=detect_leaks=0", nullptr};
    const int before = LastWritten(folder);
    pid_t program;
    ASSERT_EQ(posix_spawn(&program, "/proc/self/exe", nullptr, nullptr, const_cast<char**>(arguments),
                          const_cast<char**>(environment)),
              0);
    while (LastWritten(folder) == before && waitpid(program, nullptr, WNOHANG) == 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
}

TEST(KilledProgram, CostsTheCacheOnlyWhatItWasWriting) {
    const Path folder = Files::In(std::filesystem::temp_directory_path(), "killed_test_" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    Random random(1);
    for (int i = 0; i < 10; i++) {
        RunAndKill(folder, random.Range(0, 200));
        const int last = LastWritten(folder);
        ASSERT_GE(last, i);

        Logged logged;
        StartIn(folder);
        for (int number = std::max(0, last - kKeys + 1); number <= last; number++) {
            const std::optional<Bytes> content = EntryFor(number).ReadBytes();
            const int found = content ? NumberIn(AsText(*content)) : -1;
            EXPECT_TRUE(found == number || (found == last + 1 && found % kKeys == number % kKeys))
                << found << " instead of " << number;
        }
        EXPECT_EQ(logged.messages.find("failed"), std::string::npos) << logged.messages;
        Application::Stop();
    }
    std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace game
