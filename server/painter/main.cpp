// painter: reads a job as JSON from its input, and leaves the picture in the job's folder. What went wrong stands on its error
// output, and is meant for players.
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <iostream>
#include <iterator>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/types/codec.h"
#include "server/painter/job.h"
#include "server/painter/region.h"

using namespace engine;

static void Save(const Image& picture, const Path& folder) {
    Files::Replace(folder / "result.png", WritePng(picture));
    Files::Replace(folder / "result.ktx2", WriteKtx2(picture));
    const int width = 256, height = std::max(1, 256 * picture.height / picture.width);
    Files::Replace(folder / "thumb.jpg", WriteJpeg(game::painter::Scaled(picture, width, height), 85));
}

int main() {
    const Path own = std::filesystem::temp_directory_path() / ("painter_" + std::to_string(getpid()));
    AppInfo info{.content = {Path(GRAVELMAW_ROOT) / "content"}, .headless = true, .pictures = false, .firstScene = false};
    info.persistent = info.cache = own;
    info.log = own / "log.txt";
    Application::Start(std::move(info));
    int result = 0;
    try {
        const std::string text(std::istreambuf_iterator<char>(std::cin), {});
        const auto job = FromJson<game::painter::Job>(text);
        Save(Paint(job), job.into);
    } catch (const std::exception& failure) {
        std::fprintf(stderr, "%s\n", failure.what());
        result = 1;
    }
    Application::Stop();
    std::error_code ignored;
    std::filesystem::remove_all(own, ignored);
    return result;
}
