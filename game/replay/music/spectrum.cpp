#include "game/replay/music/spectrum.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace game::ReplayBeatAnalyser {
namespace {

constexpr int kBins = kFrameSize / 2 + 1, kBands = 40;
constexpr double kLevelBandEdges[] = {20, 150, 600, 2500, 11025};
constexpr float kFloorBelowPeak = 80;  // decibels below the loudest sound; anything quieter is ignored as noise
constexpr int kTrendFrames = 86;

using Frame = std::array<double, kFrameSize>;
using Bands = std::array<float, kBands>;

// To which band, pitch and level each bin of the spectrum belongs; -1: to none.
struct Tables {
    Frame window, cosine, sine;
    std::array<int, kBins> band, pitch, level;
    int kickBands = 0;

    Tables() {
        for (int n = 0; n < kFrameSize; n++) {
            const double angle = 2 * std::numbers::pi * n / kFrameSize;
            cosine[n] = std::cos(angle), sine[n] = -std::sin(angle), window[n] = 0.5 - 0.5 * cosine[n];
        }
        for (int bin = 0; bin < kBins; bin++) {
            const double hertz = double(bin) * kSampleRate / kFrameSize;
            band[bin] = hertz >= 30 && hertz < 8000 ? int(kBands * std::log(hertz / 30) / std::log(8000. / 30)) : -1;
            pitch[bin] = hertz >= 130 && hertz <= 5000 ? (int(std::nearbyint(12 * std::log2(hertz / 440))) + 69) % 12 : -1;
            const int above = int(std::ranges::upper_bound(kLevelBandEdges, hertz) - kLevelBandEdges);
            level[bin] = above <= 4 ? above - 1 : -1;
            if (hertz < 150) kickBands = band[bin] + 1;
        }
    }
};

void Fft(Frame& re, Frame& im, const Tables& tables) {
    for (int i = 1, reversed = 0; i < kFrameSize; i++) {
        int bit = kFrameSize / 2;
        for (; reversed & bit; bit /= 2) reversed ^= bit;
        reversed |= bit;
        if (i < reversed) std::swap(re[i], re[reversed]), std::swap(im[i], im[reversed]);
    }
    for (int half = 1; half < kFrameSize; half *= 2)
        for (int first = 0; first < kFrameSize; first += 2 * half)
            for (int k = 0; k < half; k++) {
                const int a = first + k, b = a + half, turn = k * (kFrameSize / 2 / half);
                const double x = re[b] * tables.cosine[turn] - im[b] * tables.sine[turn];
                const double y = re[b] * tables.sine[turn] + im[b] * tables.cosine[turn];
                re[b] = re[a] - x, im[b] = im[a] - y;
                re[a] += x, im[a] += y;
            }
}

template <std::size_t N> std::array<float, N> Decibels(const std::array<double, N>& powers) {
    std::array<float, N> decibels;
    std::ranges::transform(powers, decibels.begin(), [](double power) { return float(10 * std::log10(power + 1e-10)); });
    return decibels;
}

Bands AddFrame(Analysis& analysis, std::span<const float> samples, const Tables& tables) {
    Frame re, im{};
    double squares = 0;
    for (int n = 0; n < kFrameSize; n++) squares += double(samples[n]) * samples[n], re[n] = samples[n] * tables.window[n];
    analysis.rms.push_back(float(std::sqrt(squares / kFrameSize)));
    Fft(re, im, tables);

    std::array<double, kBands> bands{};
    std::array<double, 4> levels{};
    Chroma& chroma = analysis.chroma.emplace_back();
    for (int bin = 0; bin < kBins; bin++) {
        const double power = re[bin] * re[bin] + im[bin] * im[bin];
        if (tables.band[bin] >= 0) bands[tables.band[bin]] += power;
        if (tables.level[bin] >= 0) levels[tables.level[bin]] += power;
        if (tables.pitch[bin] >= 0) chroma[tables.pitch[bin]] += float(std::sqrt(power));
    }
    analysis.levels.push_back(Decibels(levels));
    return Decibels(bands);
}

void FindOnsets(Analysis& analysis, std::span<const Bands> frames, int kickBands) {
    float floor = -1000;
    for (const Bands& bands : frames) floor = std::max(floor, std::ranges::max(bands) - kFloorBelowPeak);
    analysis.onset.resize(frames.size()), analysis.kick.resize(frames.size());
    for (std::size_t t = 1; t < frames.size(); t++)
        for (int band = 0; band < kBands; band++) {
            const float rise = std::max(std::max(frames[t][band], floor) - std::max(frames[t - 1][band], floor), 0.f);
            analysis.onset[t] += rise / kBands;
            if (band < kickBands) analysis.kick[t] += rise;
        }
}

// Keeps only what stands out from the last half second, and scales it to a mean square of 1.
void Detrend(std::vector<float>& onset) {
    const std::vector<float> raw = onset;
    double recent = 0, squares = 0;
    for (int t = 0; t < std::ssize(raw); t++) {
        recent += raw[t] - (t >= kTrendFrames ? raw[t - kTrendFrames] : 0.);
        onset[t] = float(std::max(raw[t] - recent / std::min(t + 1, kTrendFrames), 0.));
        squares += double(onset[t]) * onset[t];
    }
    if (squares > 0)
        for (float& x : onset) x /= float(std::sqrt(squares / double(onset.size())));
}

}  // namespace

Analysis Spectral(std::span<const float> samples) {
    static const Tables tables;
    Analysis analysis;
    std::vector<Bands> frames;
    for (std::size_t at = 0; at + kFrameSize <= samples.size(); at += kHop)
        frames.push_back(AddFrame(analysis, samples.subspan(at), tables));
    FindOnsets(analysis, frames, tables.kickBands);
    Detrend(analysis.onset);
    return analysis;
}

}  // namespace game::ReplayBeatAnalyser
