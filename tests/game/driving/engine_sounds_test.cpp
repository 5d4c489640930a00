#include <cmath>
#include <numbers>

#include "engine/audio/source.h"
#include "engine/scene/scene_object.h"
#include "game/driving/audio/engine_sound.h"
#include "game/driving/audio/grain_player.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

constexpr int kRate = 8000, kLength = 2400;

// Sound data with a single grain, which contains a tone of 100 Hz.
Bytes Bank(GrainBank::Grain grain = {0, kLength, 100, 0}, int32_t grains = 1, int32_t samples = kLength) {
    Bytes bytes;
    const auto put = [&](auto value) { std::ranges::copy(std::as_bytes(std::span(&value, 1)), std::back_inserter(bytes)); };
    put(std::array{'E', 'G', 'B', '2'}), put(kRate), put(grains), put(samples), put(grain);
    for (int i = 0; i < kLength; i++) put(int16_t(16000 * std::sin(2 * std::numbers::pi * 100 * i / kRate)));
    return bytes;
}

TEST(GrainBank, RefusesWhatWouldBeReadOutOfBounds) {
    using enum GrainBank::Fault;
    constexpr GrainBank::Grain good{0, kLength, 100, 0};
    const std::pair<Bytes, GrainBank::Fault> cases[] = {
        {Bytes(15), Invalid},
        {Bank(good, -1), Invalid},
        {Bank(good, 1, -5), Invalid},
        {Bank(good, 1, kLength + 1), Truncated},
        {Bank(good, 1 << 28), Truncated},  // multiplied by 16, this count would be 0 in 32 bits
        {Bank({1, kLength, 100, 0}), Invalid},
        {Bank({-1, 10, 100, 0}), Invalid},
        {Bank({INT32_MAX, INT32_MAX, 100, 0}), Invalid},
        {Bank({0, 10, 0, 0}), Invalid},
        {Bank({0, 10, NAN, 0}), Invalid},
        {Bank({0, 10, 100, 2}), Invalid},
    };
    for (const auto& [bytes, fault] : cases) {
        const auto bank = GrainBank::Decode(bytes);
        ASSERT_FALSE(bank) << bytes.size();
        EXPECT_EQ(bank.error(), fault) << bytes.size();
    }
}

TEST(GrainPlayer, PlaysAtThePitchAskedForWithinLimitsAndWithoutGaps) {
    for (const Vec2 pitch : {Vec2{100, 100}, {120, 120}, {200, 135}, {50, 72}}) {
        GrainPlayer player(*GrainBank::Decode(Bank()), 1);
        player.targetF0 = pitch.x;
        std::vector<float> sound(4 * kRate);
        player.Fill(sound);
        int waves = 0, silent = 0, longestSilence = 0;
        for (size_t i = 1; i < sound.size(); i++) {
            waves += sound[i - 1] < 0 && sound[i] >= 0;
            longestSilence = std::max(longestSilence, silent = sound[i] == 0 ? silent + 1 : 0);
        }
        EXPECT_NEAR(float(waves) / 4, pitch.y, 0.03f * pitch.y);
        EXPECT_LT(longestSilence, 3);
    }
}

using EngineSoundTest = EngineTest;

TEST_F(EngineSoundTest, AtRestOnlyTheLowestBandIsHeard) {
    SceneObject& object = SceneObject::Create("Engine");
    object.SetActive(false);
    auto& sound = object.Add<EngineSound>();
    sound.onload = sound.offload = {nullptr, nullptr};
    sound.clipX = {0.1f, 0.4f}, sound.clipWidth = {0.6f, 1}, sound.baseVolume = {0.5f, 0.8f};
    sound.rpm = 1;
    object.SetActive(true);
    Run(0.3);
    const auto sources = object.GetAll<AudioSource>();  // for each range of speeds, one with load and one without
    EXPECT_GT(sources[3]->volume, 0.2f);
    Run(2);
    for (size_t i = 0; i < sources.size(); i++) EXPECT_EQ(sources[i]->volume, i == 0 ? 0.5f : 0) << i;
}

}  // namespace
}  // namespace game
