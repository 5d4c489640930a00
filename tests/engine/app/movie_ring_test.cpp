#include "engine/app/movie_ring.h"

#include <chrono>
#include <cmath>
#include <numbers>
#include <thread>

#include "engine/app/program.h"
#include "tests/engine_test.h"

namespace engine {
namespace {

constexpr int64_t kSecond = 1'000'000;

class MovieRingTest : public EngineTest {
protected:
    MovieRingTest() { std::filesystem::create_directories(folder_); }

    // Records ten pictures a second, which get brighter each second, with a tone. One second of sound in ten is missing.
    void Film(MovieRing& ring, int seconds) {
        Bytes picture(64 * 48 * 3 / 2);
        for (int frame = 0; frame < seconds * 10; frame++) {
            std::ranges::fill(picture, std::byte(128));
            std::fill_n(picture.begin(), 64 * 48, std::byte(40 + 10 * (frame / 10)));
            std::vector<float> sound(frame / 10 % 10 == 5 ? 0 : 4800 * 2);
            for (std::size_t i = 0; i < sound.size(); i++)
                sound[i] = 0.5f * std::sin(float(i / 2) * 440 * 2 * std::numbers::pi_v<float> / 48'000);
            ring.AppendAudio(sound);
            while (!ring.AppendFrame(picture, frame * kSecond / 10, (frame + 1) * kSecond / 10)) {
                ASSERT_EQ(ring.Trouble(), "");
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(100));  // until the last pictures have been encoded
    }

    std::string Probe(std::vector<std::string> how) {
        std::vector<std::string> command{"ffprobe", "-v", "error", "-of", "csv=p=0"};
        command.insert(command.end(), how.begin(), how.end());
        command.push_back(film_.string());
        const auto result = RunProgram(command);
        return result ? result->output : "no ffprobe";
    }
    double Lasts(const char* track) {
        return std::stod(Probe({"-select_streams", track, "-show_entries", "stream=duration"}));
    }

    const Path film_ = folder_ / "film.mp4";
    const MovieLook look_{.width = 64, .height = 48, .bitRate = 200'000, .soundChannels = 2, .soundBitRate = 64'000};
};

TEST_F(MovieRingTest, TheLastSecondsAreAFilmAtAnyTime) {
    MovieRing ring(look_, 4);
    EXPECT_FALSE(ring.Write(film_)) << "nothing was seen yet";
    Film(ring, 13);
    ASSERT_TRUE(ring.Write(film_));
    EXPECT_GE(Lasts("v"), 4);
    EXPECT_LE(Lasts("v"), 6.2) << "what came before is forgotten, up to a picture that stands for itself";
    EXPECT_NEAR(Lasts("a"), Lasts("v"), 0.2) << "though a second of sound was lost on the way";
    EXPECT_NEAR(std::stod(Probe({"-count_frames", "-select_streams", "v", "-show_entries", "stream=nb_read_frames"})),
                Lasts("v") * 10, 1.5)
        << "all of them can be shown";
}

TEST_F(MovieRingTest, WhatACrashLeavesIsTheSameFilm) {
    const Path file = folder_ / "ring";
    MovieRing ring(look_, 4, file);
    Film(ring, 13);
    std::filesystem::copy_file(file, folder_ / "left");  // like files that are left after a crash
    ASSERT_TRUE(MovieRing::WriteLeft(folder_ / "left", film_));
    const double lasts = Lasts("v");
    EXPECT_GE(lasts, 4);
    ASSERT_TRUE(ring.Write(film_));
    EXPECT_NEAR(Lasts("v"), lasts, 0.35) << "on a busy machine, the last three pictures are packed later";
    std::filesystem::resize_file(folder_ / "left", 5000);
    EXPECT_FALSE(MovieRing::WriteLeft(folder_ / "left", film_)) << "half of it is none";
    EXPECT_FALSE(MovieRing::WriteLeft(folder_ / "none", film_));
}

TEST_F(MovieRingTest, SaysWhyThereIsNoFilm) {
    MovieRing ring({.width = 63, .height = 48}, 4);  // an odd width
    Bytes picture(63 * 48 * 3 / 2);
    for (int i = 0; i < 1000 && ring.Trouble().empty(); i++) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_NE(ring.Trouble(), "");
    EXPECT_FALSE(ring.AppendFrame(picture, 0, 0));
    EXPECT_FALSE(ring.Write(film_));
}

}  // namespace
}  // namespace engine
