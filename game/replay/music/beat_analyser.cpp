// Times are frames of the spectrum, and a period is frames a beat.
#include "game/replay/music/beat_analyser.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "game/replay/music/spectrum.h"

using engine::RoundToInt;

namespace game::ReplayBeatAnalyser {
namespace {

using Curve = std::span<const float>;
using ReplayMusicCatalog::Song;

double Square(double x) { return x * x; }
double FrameTime(double frame) { return (kHop * frame + kFrameSize / 2) / kSampleRate; }
float Rounded(double x, double steps) { return float(std::nearbyint(x * steps) / steps); }

// ---- Tempo

double Autocorrelation(Curve x, int lag) {
    double sum = 0;
    for (int i = 0; i + lag < std::ssize(x); i++) sum += double(x[i]) * x[i + lag];
    return sum / std::max(int(x.size()) - lag, 1);
}

// Finds the tempo, from 70 to 180 beats a minute. Of several that fit equally well, it takes the one nearest to 120.
double Tempo(Curve onset) {
    const int low = int(kFrameRate * 60 / 180), high = int(std::ceil(kFrameRate * 60 / 70));
    std::vector<double> scores;
    for (int lag = low - 1; lag <= high + 1; lag++)
        scores.push_back((Autocorrelation(onset, lag) + 0.5 * Autocorrelation(onset, 2 * lag)) *
                         std::exp(-0.5 * Square(std::log2(kFrameRate * 60 / lag / 120))));
    const auto best = std::max_element(scores.begin() + 1, scores.end() - 1);
    const double bend = best[1] + best[-1] - 2 * *best;
    return low - 1 + int(best - scores.begin()) + std::clamp(bend < 0 ? 0.5 * (best[-1] - best[1]) / bend : 0, -0.5, 0.5);
}

std::vector<float> Smooth(Curve onset, double period) {
    std::vector<float> smooth(onset.size());
    for (int k = -RoundToInt(period); k <= RoundToInt(period); k++) {
        const float weight = float(std::exp(-0.5 * Square(32 * k / period)));
        for (int i = std::max(-k, 0); weight > 1e-12f && std::max(i, i + k) < std::ssize(onset); i++)
            smooth[i] += onset[i + k] * weight;
    }
    return smooth;
}

// ---- Beats

int LastBeat(std::span<const double> total) {
    std::vector<int> peaks;
    for (int i = 1; i + 1 < std::ssize(total); i++)
        if (total[i - 1] < total[i] && total[i] >= total[i + 1]) peaks.push_back(i);
    if (peaks.empty()) return total.size() < 2 ? -1 : 0;
    std::vector<int> byHeight = peaks;
    std::ranges::sort(byHeight, {}, [&](int i) { return total[i]; });
    const double threshold = total[byHeight[peaks.size() / 2]] / 2;
    while (!peaks.empty() && total[peaks.back()] < threshold) peaks.pop_back();
    return peaks.empty() ? 0 : peaks.back();
}

// Finds the chain of beats that has the strongest onsets, and keeps most closely to the period.
std::vector<int> TrackBeats(Curve local, double period) {
    const int near = RoundToInt(period / 2), far = RoundToInt(2 * period);
    std::vector<double> penalty(far + 1), total(local.size());
    for (int gap = near; gap <= far; gap++) penalty[gap] = 400 * Square(std::log(gap / period));
    std::vector<int> back(local.size(), -1);
    for (int i = 0; i < std::ssize(local); i++) {
        double best = 0;
        for (int before = std::max(i - far, 0); before <= i - near; before++)
            if (const double candidate = total[before] - penalty[i - before]; back[i] < 0 || candidate > best)
                best = candidate, back[i] = before;
        total[i] = local[i] + best;
    }
    std::vector<int> beats;
    double squares = 0;
    for (int beat = LastBeat(total); beat >= 0; beat = back[beat]) beats.push_back(beat), squares += Square(local[beat]);
    const double weak = 0.5 * std::sqrt(squares / double(std::max<std::size_t>(beats.size(), 1)));
    const auto dropWeakTail = [&] {
        while (!beats.empty() && local[beats.back()] <= weak) beats.pop_back();
    };
    dropWeakTail(), std::ranges::reverse(beats), dropWeakTail();
    return beats;
}

double Sample(Curve values, double x) {
    const double whole = std::floor(x);
    if (whole < 0 || whole + 1 >= double(values.size())) return 0;
    return std::lerp(double(values[int(whole)]), double(values[int(whole) + 1]), x - whole);
}

// Replaces the beats by evenly spaced ones, which also makes the period more exact.
std::vector<double> FitGrid(Curve local, std::span<const int> tracked, double& period) {
    if (tracked.size() < 2) return {tracked.begin(), tracked.end()};
    const double first = tracked.front(), last = tracked.back(), rough = period;
    double best = -1, phase = 0;
    for (int i = -30; i <= 30; i++) {
        const double step = rough * (1 + 0.015 * i / 30);
        for (double from = first - step / 2; from < first + step / 2; from += 0.25) {
            double sum = 0;
            int count = 0;
            for (; from + count * step <= last + step / 2; count++) sum += Sample(local, from + count * step);
            if (sum / count > best) best = sum / count, period = step, phase = from;
        }
    }
    std::vector<double> grid;
    for (double beat = std::fmod(phase, period); beat <= last + period / 2; beat += period)
        if (beat >= std::max(first - period / 2, 0.)) grid.push_back(beat);
    return grid;
}

// A quarter of a second after the music has sunk to 50 dB below its loudest.
float EndTime(Curve rms, float duration) {
    float peak = 1e-9f;
    for (const float level : rms) peak = std::max(peak, level);
    int last = int(rms.size()) - 1;
    while (last >= 1 && rms[last] < peak * 0.0031622776f) last--;
    return std::min(duration, float(kHop * last + kFrameSize) / kSampleRate + 0.25f);
}

// ---- Bars

template <class Row> Row Mean(const std::vector<Row>& rows, int from, int to) {
    to = std::min(to, int(rows.size()));
    Row mean{};
    from = std::max(from, 0);
    for (int row = from; row < to; row++)
        for (std::size_t k = 0; k < mean.size(); k++) mean[k] += rows[row][k] / float(to - from);
    return mean;
}

struct BeatSounds {
    std::vector<Chroma> chroma;
    std::vector<Levels> levels;
    std::vector<double> kick;

    BeatSounds(const Analysis& frames, std::span<const double> grid, double period) {
        for (std::size_t i = 0; i < grid.size(); i++) {
            const int from = RoundToInt(grid[i]),
                      to = i + 1 < grid.size() ? RoundToInt(grid[i + 1]) : from + RoundToInt(period);
            chroma.push_back(Mean(frames.chroma, from, to));
            levels.push_back(Mean(frames.levels, from, to));
            double& loudest = kick.emplace_back();
            for (int t = std::max(from - 2, 0); t <= std::min(from + 2, frames.Frames() - 1); t++)
                loudest = std::max<double>(loudest, frames.kick[t]);
        }
    }
};

double Cosine(const Chroma& a, const Chroma& b) {
    const auto dot = [](const Chroma& x, const Chroma& y) { return std::inner_product(x.begin(), x.end(), y.begin(), 0.); };
    const double lengths = std::sqrt(dot(a, a) * dot(b, b));
    return lengths > 0 ? dot(a, b) / lengths : 0;
}

std::vector<double> Standardised(std::vector<double> values) {
    const double count = double(values.size()), mean = std::reduce(values.begin(), values.end()) / count;
    double variance = 0;
    for (const double x : values) variance += Square(x - mean) / count;
    for (double& x : values) x = variance > 0 ? (x - mean) / std::sqrt(variance) : 0;
    return values;
}

// Which beat of four begins a bar: the one on which the bass drum is strongest and the harmony changes.
int DownbeatPhase(const BeatSounds& beats) {
    std::vector<double> change(beats.kick.size());
    for (std::size_t i = 1; i < change.size(); i++) change[i] = 1 - Cosine(beats.chroma[i - 1], beats.chroma[i]);
    change = Standardised(change);
    const std::vector<double> kick = Standardised(beats.kick);
    std::array<double, 4> weight{}, count{};
    for (std::size_t i = 1; i < kick.size(); i++) weight[i % 4] += kick[i] + change[i], count[i % 4]++;
    for (int phase = 0; phase < 4; phase++) weight[phase] /= std::max(count[phase], 1.);
    return int(std::ranges::max_element(weight) - weight.begin());
}

void WriteBarFeatures(Song& song, const BeatSounds& beats) {
    Levels loudest;
    loudest.fill(-engine::kInfinity);
    for (const Levels& beat : beats.levels)
        for (int k = 0; k < 4; k++) loudest[k] = std::max(loudest[k], beat[k]);
    for (int half = 0; half < 2 * song.Bars(); half++) {
        const int from = song.downbeats[0] + 2 * half;
        const Chroma chroma = Mean(beats.chroma, from, from + 2);
        const Levels levels = Mean(beats.levels, from, from + 2);
        for (const float pitch : chroma)
            song.barFeatures.push_back(RoundToInt(100 * pitch / std::max(std::ranges::max(chroma), 1e-9f)));
        for (int k = 0; k < 4; k++)
            song.barFeatures.push_back(RoundToInt(100 * engine::Clamp01((levels[k] - loudest[k] + 40) / 40)));
    }
}

double MeanDb(Curve rms, int from, int to) {
    to = std::min(to, int(rms.size()));
    double squares = 0;
    for (int t = std::max(from, 0); t < to; t++) squares += Square(rms[t]);
    return 10 * std::log10(squares / std::max(to - from, 1) + 1e-12);
}

// The intro ends with the phrase in which the band starts to play. The outro is the last two loud bars, and all that
// follows.
void FindIntroAndOutro(Song& song, Curve rms, std::span<const double> grid) {
    const int bars = song.Bars();
    if (bars < 1) return;
    std::vector<double> loudness;
    for (int bar = 0; bar < bars; bar++)
        loudness.push_back(MeanDb(rms, RoundToInt(grid[song.downbeats[bar]]), RoundToInt(grid[song.downbeats[bar + 1]])));
    std::vector<double> sorted = loudness;
    std::ranges::sort(sorted);
    const double median = sorted[bars / 2];
    int firstLoud = 0, loudUntil = bars;
    while (loudness[firstLoud] < median - 3) firstLoud++;
    while (loudUntil > 1 && loudness[loudUntil - 1] < median - 6) loudUntil--;
    const int intro = std::min(std::max((firstLoud + 3) / 4 * 4, 4), bars / 4);
    song.introEnd = song.BarStart(intro);
    song.outroStart = song.BarStart(std::min(std::max(loudUntil - 2, intro + 1), bars));
}

Song SongOn(const Analysis& frames, std::vector<double> grid, double period, float duration,
            std::optional<int> firstDownbeat) {
    const float end = EndTime(frames.rms, duration);
    while (!grid.empty() && FrameTime(grid.back()) >= end) grid.pop_back();

    Song song;
    song.bpm = Rounded(60 * kFrameRate / period, 100);
    song.duration = Rounded(duration, 1000), song.end = Rounded(end, 1000);
    for (const double beat : grid) song.beats.push_back(Rounded(FrameTime(beat), 1000));
    const BeatSounds beats(frames, grid, period);
    for (int beat = firstDownbeat.value_or(DownbeatPhase(beats)); beat < std::ssize(grid); beat += 4)
        song.downbeats.push_back(beat);
    WriteBarFeatures(song, beats);
    FindIntroAndOutro(song, frames.rms, grid);
    return song;
}

}  // namespace

Song Analyse(std::span<const float> samples, float duration) {
    const Analysis frames = Spectral(samples);
    double period = Tempo(frames.onset);
    const std::vector<float> local = Smooth(frames.onset, period);
    const std::vector<double> grid = FitGrid(local, TrackBeats(local, period), period);
    return SongOn(frames, grid, period, duration, {});
}

Song AnalyseScored(std::span<const float> samples, float duration, float bpm) {
    const Analysis frames = Spectral(samples);
    const double period = 60 * kFrameRate / bpm;
    std::vector<double> grid;
    for (double beat = -kFrameSize / 2. / kHop; beat < frames.Frames(); beat += period) grid.push_back(beat);
    return SongOn(frames, grid, period, duration, 0);
}

}  // namespace game::ReplayBeatAnalyser
