#include <benchmark/benchmark.h>

#include "engine/scene/scene_object.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/localizer.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

struct Stage : EngineTest {
    Stage() : EngineTest({.content = {"tests/game/framework/texts"}, .pictures = false}) {}
    void TestBody() override {}
};

// Displays do this in each frame, so it must take less than 200 ns.
static void BindUnchangedText(benchmark::State& state) {
    Stage stage;
    Localizer localizer;
    List<ui::canvas::Label*> labels;
    for (int i = 0; i < 100; i++) labels.push_back(&SceneObject::Create("Label").Add<ui::canvas::Label>());
    std::size_t next = 0;
    for (auto _ : state)
        localizer.Set(*labels[next++ % labels.size()],
                      LanguageKey("points_of_a_player", "{0} has {1:N0}").With("Ann", 12345));
}
BENCHMARK(BindUnchangedText);

static void Translate(benchmark::State& state) {
    Stage stage;
    for (auto _ : state) benchmark::DoNotOptimize(Language::GetTranslation(LanguageKey("points").With(12345)));
}
BENCHMARK(Translate);

}  // namespace game
