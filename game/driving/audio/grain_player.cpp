#include "game/driving/audio/grain_player.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <numbers>

using namespace engine;

namespace game {

// ---- The bank

template <class T> static T Take(Span& bytes) {
    static_assert(std::endian::native == std::endian::little);
    T value;
    std::memcpy(&value, bytes.data(), sizeof value);
    bytes = bytes.subspan(sizeof value);
    return value;
}

int GrainBank::BinOf(float hertz) {
    return RoundToInt(std::min(std::log(std::fmax(hertz, BinLo) / BinLo) / std::log(BinRatio), float(BinCount - 1)));
}

std::expected<GrainBank, GrainBank::Fault> GrainBank::Decode(Span bytes) {
    if (bytes.size() < 16 || !AsText(bytes).starts_with("EGB2")) return std::unexpected(Fault::Invalid);
    const auto [magic, rate, grainCount, sampleCount] = Take<std::array<int32_t, 4>>(bytes);
    if (rate <= 0 || grainCount <= 0 || sampleCount <= 0) return std::unexpected(Fault::Invalid);
    if (std::ssize(bytes) < 16 * int64_t(grainCount) + 2 * int64_t(sampleCount)) return std::unexpected(Fault::Truncated);

    GrainBank bank;
    bank.rate = rate;
    bank.f0Min = kInfinity;
    for (int i = 0; i < grainCount; i++) {
        const Grain grain = bank.grains.emplace_back(Take<Grain>(bytes));
        const bool inside = grain.start >= 0 && grain.length > 0 && int64_t(grain.start) + grain.length <= sampleCount;
        if (!inside || !(grain.f0 > 0 && grain.f0 < kInfinity) || grain.loaded < 0 || grain.loaded > 1)
            return std::unexpected(Fault::Invalid);
        bank.bins[BinOf(grain.f0)][grain.loaded].push_back(i);
        bank.f0Min = std::min(bank.f0Min, grain.f0);
        bank.f0Max = std::max(bank.f0Max, grain.f0);
    }
    bank.samples.resize(size_t(sampleCount));
    for (float& sample : bank.samples) sample = float(Take<int16_t>(bytes)) / 32768;
    return bank;
}

// ---- Playing

void GrainPlayer::Fill(std::span<float> out) {
    const float f0 = targetF0, loadNow = load;
    for (float& sample : out) {
        const Tap& last = taps_[newest_];
        const bool ends = !last.active || last.pos >= float(last.length) - last.Fade();
        if (ends && !taps_[1 - newest_].active) {
            if (last.active) newest_ = 1 - newest_;
            StartTap(taps_[newest_], SelectGrain(f0, loadNow), f0);
        }
        sample = Advance(taps_[0]) + Advance(taps_[1]);
    }
}

int GrainPlayer::SelectGrain(float f0, float loadNow) {
    constexpr int BinWalk[] = {0, 1, -1, 2, -2, 3, -3, 4, -4, 5, -5, 6, -6};
    int bin = GrainBank::BinOf(f0);
    if (dice_.Share() < 0.35) bin = std::clamp(bin + (dice_.Share() < 0.5 ? 1 : -1), 0, GrainBank::BinCount - 1);
    const bool loaded = dice_.Share() < loadNow;
    for (const int offset : BinWalk) {
        if (bin + offset < 0 || bin + offset >= GrainBank::BinCount) continue;
        const auto& pools = bank.bins[bin + offset];
        const std::vector<int>& pool = pools[pools[loaded].empty() ? !loaded : loaded];
        if (pool.empty()) continue;
        const auto pick = [&] { return pool[dice_.Range(0, int(pool.size()))]; };
        const int first = pick();
        return lastGrain_ = first == lastGrain_ ? pick() : first;
    }
    return lastGrain_;
}

void GrainPlayer::StartTap(Tap& tap, int index, float f0) {
    if (index < 0) return;
    const GrainBank::Grain& grain = bank.grains[index];
    const float speed = std::fmin(std::fmax(f0 / grain.f0, 0.72f), 1.35f);
    tap = {true, grain.start, grain.length, 0, speed * dice_.Range(0.99f, 1.01f)};
}

// Two overlapping grains are together as loud as one.
float GrainPlayer::Tap::Envelope() const {
    const float fromEnd = std::min(pos, float(length) - pos);
    return fromEnd < Fade() ? std::sin(fromEnd / Fade() * std::numbers::pi_v<float> / 2) : 1;
}

float GrainPlayer::Advance(Tap& tap) const {
    if (tap.active && int64_t(tap.pos) >= tap.length - 1) tap.active = false;
    if (!tap.active) return 0;
    const int whole = int(tap.pos);
    const float* const at = &bank.samples[size_t(tap.start) + size_t(whole)];
    const float sample = Lerp(at[0], at[1], tap.pos - float(whole)) * tap.Envelope();
    tap.pos += tap.step;
    return sample;
}

}  // namespace game
