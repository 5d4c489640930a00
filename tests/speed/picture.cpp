#include <fmt/format.h>

#include "engine/core/tour.h"
#include "engine/render/graphics.h"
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
const TourStep measure{"measure frames", &MeasureFrames};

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
