#include <gtest/gtest.h>

#include <fstream>
#include <numeric>

#include "content/make/speech/speaker.h"
#include "engine/assets/assets.h"
#include "engine/assets/maker.h"
#include "engine/audio/sound_file.h"
#include "engine/types/codec.h"
#include "tests/engine_test.h"

namespace game::make {
namespace {

using namespace engine;

// The voice's pitch: shifted by the length of a wave, most pieces of the recording resemble themselves most.
float PitchOf(const Samples& voice) {
    constexpr int kStretch = kRate / 25, kLowest = 70, kHighest = 350;  // hertz
    std::vector<float> found;
    for (int at = 0; at + 2 * kStretch < int(voice.size()); at += kStretch) {
        const float *from = &voice[std::size_t(at)], *to = from + kStretch;
        const double loud = std::inner_product(from, to, from, 0.0);
        double best = 0.6 * loud;
        int shift = 0;
        for (int i = kRate / kHighest; i < kRate / kLowest; i += 2)
            if (const double like = std::inner_product(from, to, from + i, 0.0); like > best) best = like, shift = i;
        if (loud > 1 && shift) found.push_back(float(kRate) / float(shift));
    }
    std::ranges::sort(found);
    return found.empty() ? 0 : found[found.size() / 2];
}

TEST(Speech, ManAndWomanCallCalmlyAndLoseTheirHeads) {
    const Speaker man{.voice = "rms", .pitch = 120}, woman{.voice = "slt", .pitch = 180};
    const std::string line = "They are all lined up and ready to go.";
    EXPECT_NEAR(PitchOf(Speak(line, man, 0)), 120, 15);
    EXPECT_NEAR(PitchOf(Speak(line, woman, 0)), 180, 20);
    EXPECT_GT(PitchOf(Speak(line, man, 1)), 145);
    EXPECT_THROW(Speak(line, {.voice = "nobody"}, 0), Error);
}

class VoicesTest : public EngineTest {
protected:
    VoicesTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
};

TEST_F(VoicesTest, TheManifestSaysWhenEachLineIsHeard) {
    std::filesystem::create_directories(folder_ / "more");
    std::ofstream(folder_ / "more/Two.json") << R"({"booths": [{"pbp": "al", "color": "bo"}], "exchanges": [
        {"id": "hello", "intensity": 3, "lines": [{"text": "Here we go!"}, {"speaker": "color", "text": "At last."}]}]})";
    Assets::Mount(folder_ / "more");
    const MadeFiles made = Assets::Make("x/en.voices", "voices script=Two.json\n  speaker al\n  speaker bo voice=slt");

    const auto sound = SoundReader::Open(made.at("x/en/exchanges/hello.ogg"));
    ASSERT_TRUE(sound);
    const double length = double(sound->Frames()) / sound->Rate();
    const std::string manifest(AsText(made.at("x/en/manifest.json")));
    float seconds = 0, start[2], end[2];
    ASSERT_EQ(
        std::sscanf(
            manifest.c_str() + manifest.find("\"durationSeconds\""),
            R"("durationSeconds": %f, "turns": [{"index": 0, "start": %f, "end": %f}, {"index": 1, "start": %f, "end": %f}])",
            &seconds, &start[0], &end[0], &start[1], &end[1]),
        5)
        << manifest;
    EXPECT_TRUE(start[0] < end[0] && end[0] < start[1] && start[1] < end[1] && end[1] <= seconds && seconds < length)
        << manifest;
    EXPECT_THROW(Assets::Make("x/en.voices", "voices script=Two.json\n  speaker al"), FileError);
}

}  // namespace
}  // namespace game::make
