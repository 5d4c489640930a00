#include "tests/game/driving/handling/recording.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstdlib>
#include <numbers>
#include <string>
#include <utility>

#include "engine/audio/audio.h"
#include "engine/audio/sound_file.h"

namespace game {
namespace {

constexpr double kRate = engine::Audio::kRate, kStep = 0.01;
constexpr std::size_t kWindow = 4096;  // samples that are analysed together

struct Biquad {
    double b0, b1, b2, a1, a2;
    double in[2] = {}, out[2] = {};
    double operator()(double x) {
        const double y = b0 * x + b1 * in[0] + b2 * in[1] - a1 * out[0] - a2 * out[1];
        in[1] = std::exchange(in[0], x), out[1] = std::exchange(out[0], y);
        return y;
    }
};

// The loudness filters of ITU-R BS.1770, for 48,000 samples a second.
constexpr Biquad kHead{1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241, 0.73248077421585};
constexpr Biquad kDeep{1, -2, 1, -1.99004745483398, 0.99007225036621};

double Decibels(double power) { return 10 * std::log10(power + 1e-12); }

void Transform(std::span<std::complex<double>> values) {
    const std::size_t count = values.size();
    if (count == 1) return;
    std::vector<std::complex<double>> halves(count);
    for (std::size_t i = 0; i < count; i++) halves[i % 2 * count / 2 + i / 2] = values[i];
    const std::span<std::complex<double>> even(halves.data(), count / 2), odd(halves.data() + count / 2, count / 2);
    Transform(even), Transform(odd);
    for (std::size_t i = 0; i < count / 2; i++) {
        const auto turned = std::polar(1.0, -2 * std::numbers::pi * double(i) / double(count)) * odd[i];
        values[i] = even[i] + turned, values[i + count / 2] = even[i] - turned;
    }
}

}  // namespace

Recording::Recording(std::span<const float> sound) : sound_(sound.begin(), sound.end()), power_{0} {
    Biquad filters[2][2] = {{kHead, kDeep}, {kHead, kDeep}};
    for (std::size_t i = 0; i + 1 < sound_.size(); i += 2) {
        double sum = power_.back();
        for (const std::size_t side : {0, 1}) sum += std::pow(filters[side][1](filters[side][0](sound_[i + side])), 2);
        power_.push_back(sum);
    }
}

double Recording::Seconds() const { return double(power_.size() - 1) / kRate; }

float Recording::Peak() const {
    float peak = 0;
    for (const float sample : sound_) peak = std::max(peak, std::abs(sample));
    return peak;
}

float Recording::TruePeak() const {
    // Samples on both sides from which the wave between two samples is computed; computed points between two samples.
    constexpr int kReach = 8, kPoints = 4;
    const float loud = Peak() / 2;  // only loud places are examined, since the peak can't be beside quiet samples
    double peak = Peak();
    for (std::size_t i = 2 * kReach; i + 2 * kReach < sound_.size(); i++) {
        if (std::abs(sound_[i]) < loud) continue;
        for (int point = 1; point < kPoints; point++) {
            double wave = 0;
            for (int k = 1 - kReach; k <= kReach; k++) {
                const double x = std::numbers::pi * (double(point) / kPoints - k);
                wave +=
                    double(sound_[std::size_t(std::ptrdiff_t(i) + 2 * k)]) * std::sin(x) / x * std::cos(x / (2 * kReach));
            }
            peak = std::max(peak, std::abs(wave));
        }
    }
    return float(20 * std::log10(peak + 1e-9));
}

float Recording::Loudness(double from, double to) const {
    const auto frame = [&](double at) { return std::size_t(std::clamp(at, 0.0, Seconds()) * kRate); };
    const std::size_t first = frame(from), last = std::max(frame(to), first + 1);
    return float(-0.691 + Decibels((power_.at(last) - power_[first]) / double(last - first)));
}

float Recording::Loudest(double from, double to, double window) const {
    float most = -200;
    for (double at = from; at + window <= to; at += kStep) most = std::max(most, Loudness(at, at + window));
    return most;
}

float Recording::Quietest(double from, double to, double window) const {
    float least = 200;
    for (double at = from; at + window <= to; at += kStep) least = std::min(least, Loudness(at, at + window));
    return least;
}

float Recording::SteepestFall(double from, double to, double within) const {
    constexpr double kWindow = 0.1;  // seconds; with less, single strokes of the engine would count
    float most = 0;
    for (double at = from; at + within + kWindow <= to; at += kStep)
        most = std::max(most, Loudness(at, at + kWindow) - Loudness(at + within, at + within + kWindow));
    return most;
}

std::vector<double> Recording::Spectrum(double from, double to) const {
    std::vector<double> power(kWindow / 2);
    for (std::size_t first = std::size_t(from * kRate); first + kWindow <= std::size_t(to * kRate); first += kWindow / 4) {
        std::vector<std::complex<double>> values(kWindow);
        for (std::size_t i = 0; i < kWindow; i++) {
            const double fade = 0.5 - 0.5 * std::cos(2 * std::numbers::pi * double(i) / kWindow);
            values[i] = fade * double(sound_[2 * (first + i)] + sound_[2 * (first + i) + 1]);
        }
        Transform(values);
        for (std::size_t i = 1; i < power.size(); i++) power[i] += std::norm(values[i]);
    }
    return power;
}

float Recording::Share(float lowest, float highest, double from, double to) const {
    double inside = 0, all = 0;
    for (std::size_t i = 0; const double power : Spectrum(from, to)) {
        const double hertz = double(i++) * kRate / kWindow;
        all += power;
        if (hertz >= lowest && hertz < highest) inside += power;
    }
    return all > 0 ? float(inside / all) : 0;
}

Recording::Tone Recording::Strongest(float lowest, float highest, double from, double to) const {
    constexpr double kAround = 0.12;  // the surroundings of a tone, as a share of its frequency
    const std::vector<double> power = Spectrum(from, to);
    const auto place = [](double hertz) { return std::ptrdiff_t(hertz * kWindow / kRate); };
    const auto most = std::max_element(power.begin() + place(lowest), power.begin() + place(highest));
    const double hertz = double(most - power.begin()) * kRate / kWindow;
    std::vector<double> around(power.begin() + place(hertz * (1 - kAround)), power.begin() + place(hertz * (1 + kAround)));
    const auto middle = around.begin() + std::ptrdiff_t(around.size() / 2);
    std::ranges::nth_element(around, middle);
    return {float(hertz), float(Decibels(*most) - Decibels(*middle))};
}

void Recording::Save(const char* name) const {
    const char* const folder = std::getenv("HEARD");
    if (!folder) return;
    auto file =
        engine::SoundWriter::Create(std::string(folder) + "/" + name + ".wav", engine::SoundFormat::Wav, int(kRate), 2);
    if (file && file->Write(sound_)) (void)file->Finish();
}

}  // namespace game
