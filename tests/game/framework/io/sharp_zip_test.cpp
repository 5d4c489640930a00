#include "game/framework/io/sharp_zip.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <map>

#include "engine/assets/files.h"

namespace game {
namespace {

using namespace engine;

TEST(SharpZip, PacksAFolderWithAllBelowIt) {
    const Path folder = Files::In(std::filesystem::temp_directory_path(), "zip_test_" + std::to_string(getpid()));
    Files::Replace(folder / "a.txt", AsBytes("hello"));
    Files::Replace(folder / "saves/größe.bin", Bytes(300'000));
    std::filesystem::last_write_time(folder / "a.txt", std::chrono::file_clock::now() - std::chrono::hours(50));
    std::filesystem::create_symlink("nowhere", folder / "link");

    const double hour = 3600, age = DateTime::Now().Local().SecondsSince(DateTime{});
    ZipReader reader(SharpZip::Compress(folder, 5));
    std::map<std::string, std::size_t> sizes;
    while (const ZipEntry* entry = reader.Next()) {
        if (entry->name == "a.txt") EXPECT_NEAR(age - entry->time.SecondsSince(DateTime{}), 50 * hour, hour + 10);
        sizes[entry->name] = reader.ReadAll().size();
    }
    EXPECT_EQ(sizes, (std::map<std::string, std::size_t>{{"a.txt", 5}, {"saves/größe.bin", 300'000}}));
    std::filesystem::remove_all(folder);
    EXPECT_THROW(SharpZip::Compress(folder, 5), std::filesystem::filesystem_error);
}

}  // namespace
}  // namespace game
