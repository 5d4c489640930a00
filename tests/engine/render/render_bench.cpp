#include <benchmark/benchmark.h>

#include "engine/render/device/card.h"
#include "engine/render/renderer_table.h"
#include "tests/engine/render/arena.h"
#include "tests/engine/render/solids.h"
#include "tests/engine/render/stage.h"

namespace engine {
namespace {

// Draws 120,000 visible triangles. The argument is the quality of the shading. Without a graphics card, the lowest one
// should take at most 20 ms.
void Arena(benchmark::State& state) {
    Stage3D stage({640, 360});
    BuildArena();
    if (state.range(0)) Graphics::Limit({.shading = Shading(state.range(0)), .sunMap = SunMap::Still});
    Stage3D::Picture();
    for (auto _ : state) {
        Loop::Step(1 / 60.);
        device::Finish();
    }
    state.counters["triangles"] = double(Graphics::LastFrame().triangles);
    state.counters["draws"] = double(Graphics::LastFrame().draws);
}
BENCHMARK(Arena)->DenseRange(0, 2)->Unit(benchmark::kMillisecond)->Iterations(200);

// Nothing is drawn, so this measures only the processor's work for 5,000 renderers. A tenth of them moves.
void Culling(benchmark::State& state) {
    Stage3D stage({640, 360}, Drawing::Off);
    Material& material = Material::Create(Stage3D::LoadShader("Standard"));
    Mesh& box = Mesh::Create("Box", solids::Box({0.5f, 0.5f, 0.5f}, {255, 255, 255}));
    for (int i = 0; i < 5000; i++) Stage3D::AddMesh(box, material, {float(i % 71) * 3, 0, float(i / 71) * 3});
    Camera& camera = Stage3D::AddCamera({0, 2, 0}, {1, 2, 1});
    std::vector<Renderer*> seen;
    for (auto _ : state) {
        seen.clear();
        RendererTable::All().Refresh();
        RendererTable::All().Cull({camera.Planes(), camera.Mask(), {}, &camera.CullDistances()}, seen);
        benchmark::DoNotOptimize(seen.data());
    }
    state.counters["seen"] = double(seen.size());
}
BENCHMARK(Culling)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace engine
