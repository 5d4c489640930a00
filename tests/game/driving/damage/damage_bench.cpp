#include <benchmark/benchmark.h>

#include <thread>

#include "engine/assets/assets.h"
#include "engine/core/loop.h"
#include "engine/physics/body.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "game/driving/damage/damage_target.h"
#include "game/shell/sound_manager.h"
#include "tests/engine_test.h"

namespace game {
namespace {

struct Wreck : engine::EngineTest {
    Wreck() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
    void TestBody() override {}
    using EngineTest::Frame;
};

// A heavy hit on all parts of a body, which tears it, and the frame after that. Both must take less than 4 ms, also the
// first time, when the parts analyse their meshes.
void HeavyHit(benchmark::State& state) {
    const bool first = state.range(0);
    Wreck engine;
    const auto& original = *engine::Assets::Load<engine::SceneObject>("Body/truck_Gravelmaw");
    engine::SceneObject* body = nullptr;
    SoundManager::Prewarm();
    for (auto _ : state) {
        state.PauseTiming();
        if (!body || first) {
            engine::Destroy(body);
            body = &engine::Instantiate(original);
            body->Add<engine::Body>().SetKinematic(true);
            Wreck::Frame();
            for (DamageTarget* part : body->GetAll<DamageTarget>(engine::Where::Below)) part->RegisterAnchor({}, 1, 1);
            // Time to prepare, which a truck always has before its first crash.
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
        const auto parts = body->GetAll<DamageTarget>(engine::Where::Below);
        for (DamageTarget* part : parts) part->RestoreTarget();
        Wreck::Frame();
        state.ResumeTiming();
        for (DamageTarget* part : parts)
            part->DeformMesh(
                {.position = {0, 0.9f, 2.5f}, .direction = {0, 0, -1}, .normal = {0, 0, -1}, .velocity = {}, .power = 1.2f});
        Wreck::Frame();
    }
}
BENCHMARK(HeavyHit)->ArgName("first")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->Iterations(30);

}  // namespace
}  // namespace game
