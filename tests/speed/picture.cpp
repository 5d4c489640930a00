#include <fmt/format.h>

#include <algorithm>
#include <optional>

#include "engine/core/tour.h"
#include "engine/render/graphics.h"
#include "game/qa/reports/video_ring.h"
#include "tests/speed/measure.h"

using namespace engine;

namespace game::speed {
namespace {

Task<> MeasureFrames(std::vector<std::string>) {
    constexpr int kFrames = 240;
    const double before = Cpu();
    for (int i = 0; i < kFrames; i++) co_await Graphics::Capture();
    Say("a freestyle frame drawn by the processor, 640 x 360", 1e3 * (Cpu() - before) / kFrames, 25, "ms of all threads");
}

Task<double> WorkOf(int frames) {
    const double before = Cpu();
    for (int i = 0; i < frames; i++) co_await Graphics::Capture();
    co_return Cpu() - before;
}

// Measures alternately in short pieces, for the reason in watch.cpp.
Task<> MeasureFilm(std::vector<std::string>) {
    constexpr int kTurns = 15, kFrames = 24;
    const Task<> filming = SnagwireVideoRing::Run();
    co_await WorkOf(kFrames);
    std::vector<double> more;
    for (int turn = 0; turn < kTurns; turn++) {
        std::optional<SnagwireVideoRing::Pause> stands(std::in_place);
        const double before = co_await WorkOf(kFrames);
        stands.reset();
        const double filmed = co_await WorkOf(kFrames);
        stands.emplace();
        more.push_back(filmed / ((before + co_await WorkOf(kFrames)) / 2) - 1);
    }
    std::ranges::nth_element(more, more.begin() + kTurns / 2);
    Say("a truck that stands, filmed for testers: more work", more[kTurns / 2] * 100, 3, "%");
}

const TourStep measure{"measure frames", &MeasureFrames}, measureFilm{"measure film", &MeasureFilm};

}  // namespace

void Picture() {
    const std::string folder = std::filesystem::temp_directory_path() / "speed_pictures";
    AppInfo info{.content = {"content"}};
    info.arguments = {"--headless", "--size", "640x360", "--tour", "tests/speed/freestyle.tour", "--pictures", folder};
    info.persistent = info.cache = folder;
    info.made = std::filesystem::current_path() / "build/made";
    Application::Run(std::move(info));
}

}  // namespace game::speed
