#include <benchmark/benchmark.h>
#include <unistd.h>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/assets/maker.h"

namespace game::make {
namespace {

using namespace engine;

// Makes all content from its recipes. It must take less than two minutes on eight cores: 960 s of processor time.
void MakeEverything(benchmark::State& state) {
    const Path folder = Files::In(std::filesystem::temp_directory_path(), "makers_bench_" + std::to_string(getpid()));
    AppInfo info{.content = {"content"}, .pictures = false, .firstScene = false};
    info.headless = true;
    info.persistent = info.cache = folder;
    info.made = folder / "made";
    Application::Start(std::move(info));
    for (auto _ : state)
        if (Assets::MakeAll() > 0) state.SkipWithError("A recipe failed");
    Application::Stop();

    double bytes = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) bytes += double(entry.file_size());
    state.counters["MB"] = bytes / 1e6;
    std::filesystem::remove_all(folder);
}
BENCHMARK(MakeEverything)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kSecond);

}  // namespace
}  // namespace game::make
