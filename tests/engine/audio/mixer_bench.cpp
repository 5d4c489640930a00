#include <benchmark/benchmark.h>

#include "engine/audio/mixer.h"
#include "engine/audio/samples.h"

namespace engine {

// A buffer of 512 frames plays for 10.7 ms, so it must be ready much faster.
static void Render128StereoVoices(benchmark::State& state) {
    auto samples = std::make_shared<Samples>();
    samples->channels = 2;
    samples->frames = 48'000;
    samples->data.assign(96'000, 1'000);
    std::vector<VoiceOrder> orders(128);
    for (int i = 0; i < 128; i++)
        orders[std::size_t(i)] = {.id = i + 1, .samples = samples, .loudness = {1, 1}, .loop = true};
    for (VoiceOrder& order : orders) order.pitch = 1 + double(order.id) / 500;

    Mixer mixer;
    mixer.Give(orders, false);
    std::vector<float> out(1'024);
    for (auto _ : state) mixer.Render(out);
}
BENCHMARK(Render128StereoVoices)->Unit(benchmark::kMicrosecond);

}  // namespace engine
