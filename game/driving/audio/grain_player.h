#pragma once

#include <array>
#include <atomic>
#include <expected>
#include <span>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/random.h"

namespace game {

// Single cycles of an engine, each with its pitch, taken under load or without. As a file, little-endian:
//     "EGB2", int32 rate, int32 grains, int32 samples
//     for each grain: int32 first sample, int32 length, float32 Hz, int32 loaded (0 or 1)
//     the samples, int16
struct GrainBank {
    static constexpr float BinLo = 24, BinRatio = 1.15f;  // Hz of the lowest bin; factor from one bin to the next
    static constexpr int BinCount = 17;

    struct Grain {
        int32_t start, length;
        float f0;
        int32_t loaded;
    };
    enum class Fault { Invalid, Truncated };

    int rate = 0;
    std::vector<float> samples;
    std::vector<Grain> grains;
    std::array<std::array<std::vector<int>, 2>, BinCount> bins;  // indices of grains, by pitch and then by load
    float f0Min = 0, f0Max = 0;

    static std::expected<GrainBank, Fault> Decode(engine::Span);  // checks the data, which may come from anywhere
    static int BinOf(float hertz);
};

// Plays grain after grain, each fading into the next over a third of its length. Fill runs on the audio thread; all that
// others may touch meanwhile is `targetF0` and `load`.
class GrainPlayer {
public:
    GrainPlayer(GrainBank bank, int seed) : bank(std::move(bank)), targetF0(this->bank.f0Min), dice_(seed) {}

    const GrainBank bank;
    std::atomic<float> targetF0, load = 0;  // targetF0: Hz; load: the share of grains that were taken under load

    void Fill(std::span<float>);

private:
    struct Tap {
        bool active = false;
        int start = 0, length = 0;
        float pos = 0, step = 1;

        float Fade() const { return float(length) / 3; }
        float Envelope() const;
    };

    int SelectGrain(float f0, float loadNow);  // below 0: no grain is near enough
    void StartTap(Tap&, int grain, float f0);
    float Advance(Tap&) const;

    std::array<Tap, 2> taps_;
    int newest_ = 0, lastGrain_ = -1;
    engine::Random dice_;
};

}  // namespace game
