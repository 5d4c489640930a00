// painter: reads a job as JSON from its standard input, and writes the picture into the job's folder. If it fails, it prints
// a message for the player to its standard error.
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <iostream>
#include <iterator>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/types/codec.h"
#include "server/painter/job.h"
#include "server/painter/prompt.h"
#include "server/painter/thumb.h"

using namespace engine;

static void Save(const game::painter::Job& job, const Image& picture) {
    const Path folder = job.into;
    Files::Replace(folder / "result.png", WritePng(picture));
    Files::Replace(folder / "result.ktx2", WriteKtx2(picture));
    Files::Replace(folder / "thumb.jpg", WriteJpeg(game::painter::ThumbOf(job, picture), 85));
    std::string unknown;
    // A league's logo shows its name in letters, so these words aren't unknown.
    const bool isNameAlone = job.prompt == job.name;
    for (const std::string& word : game::painter::UnknownWords(isNameAlone ? "" : job.prompt, job.type))
        unknown += word + "\n";
    Files::Replace(folder / "unknown.txt", AsBytes(unknown));
}

int main() {
    const Path own = Files::In(std::filesystem::temp_directory_path(), "painter_" + std::to_string(getpid()));
    AppInfo info{.content = {"content"}, .headless = true, .pictures = false, .firstScene = false};
    info.persistent = info.cache = own;
    info.log = own / "log.txt";
    Application::Start(std::move(info));
    int result = 0;
    try {
        const std::string text(std::istreambuf_iterator<char>(std::cin), {});
        const auto job = FromJson<game::painter::Job>(text);
        Save(job, Paint(job));
    } catch (const std::exception& failure) {
        std::fprintf(stderr, "%s\n", failure.what());
        result = 1;
    }
    Application::Stop();
    std::error_code ignored;
    std::filesystem::remove_all(own, ignored);
    return result;
}
