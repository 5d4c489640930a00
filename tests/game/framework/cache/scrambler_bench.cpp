#include <benchmark/benchmark.h>

#include "game/framework/cache/scrambler.h"

namespace game {
namespace {

void Scramble(benchmark::State& state) {
    const Scrambler scrambler("a device");
    engine::Bytes texture(std::size_t(8) << 20);
    for (auto _ : state) scrambler.Apply(texture, "aiKtx2_1.ktx2");
    state.SetBytesProcessed(int64_t(state.iterations()) * int64_t(texture.size()));
}
BENCHMARK(Scramble);

}  // namespace
}  // namespace game
