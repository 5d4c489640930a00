#include <benchmark/benchmark.h>

#include "engine/assets/assets.h"
#include "engine/core/loop.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "game/driving/damage/damage_target.h"
#include "tests/engine_test.h"

namespace game {
namespace {

struct Wreck : engine::EngineTest {
    Wreck() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
    void TestBody() override {}
    using EngineTest::Frame;
};

// A heavy hit on all parts of a body that tears it, and the first frame after that. All of it must stay below 4 ms.
void HeavyHit(benchmark::State& state) {
    Wreck engine;
    engine::SceneObject& body = engine::Instantiate(*engine::Assets::Load<engine::SceneObject>("Body/truck_Gravelmaw"));
    Wreck::Frame();
    const auto parts = body.GetAll<DamageTarget>(engine::Where::Below);
    for (auto _ : state) {
        for (DamageTarget* part : parts)
            part->DeformMesh(
                {.position = {0, 0.9f, 2.5f}, .direction = {0, 0, -1}, .normal = {0, 0, -1}, .velocity = {}, .power = 1.2f});
        Wreck::Frame();
        state.PauseTiming();
        for (DamageTarget* part : parts) part->RestoreTarget();
        Wreck::Frame();
        state.ResumeTiming();
    }
}
BENCHMARK(HeavyHit)->Unit(benchmark::kMillisecond)->Iterations(50);

}  // namespace
}  // namespace game
