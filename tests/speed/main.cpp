#include <fmt/format.h>
#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <map>
#include <vector>

#include "engine/assets/files.h"
#include "tests/speed/measure.h"

namespace game::speed {

double Cpu() {
    timespec now;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}
double Wall() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

double Median(int runs, const std::function<double()>& measure) {
    std::vector<double> all;
    for (int i = 0; i < runs; i++) all.push_back(measure());
    std::ranges::nth_element(all, all.begin() + runs / 2);
    return all[std::size_t(runs / 2)];
}

void Say(std::string_view work, double today, double wanted, std::string_view unit) {
    fmt::print("{:<58} {:>8.1f} {:>8.1f} {}\n", work, today, wanted, unit);
    std::fflush(stdout);
}

Game::Game(bool pictures)
    : folder_(engine::Files::In(std::filesystem::temp_directory_path(), fmt::format("speed_{}", getpid()))) {
    engine::AppInfo info{.content = {"content"}, .pictures = pictures, .firstScene = false, .size = {640, 360}};
    info.headless = true;
    info.persistent = info.cache = folder_;
    info.made = std::filesystem::current_path() / "build/made";
    engine::Loop::SetDeterministic(true);
    engine::Application::Start(std::move(info));
}
Game::~Game() {
    engine::Application::Stop();
    std::filesystem::remove_all(folder_);
}

}  // namespace game::speed

int main(int count, char** values) {
    mallopt(M_ARENA_MAX, 2);  // the same setting as the game's
    using namespace game::speed;
    const std::map<std::string_view, void (*)()> all{{"race", Race},       {"watch", Watch},    {"replay", Replay},
                                                     {"picture", Picture}, {"props", Props},    {"heaps", Heaps},
                                                     {"arenas", Arenas},   {"scripts", Scripts}};
    if (count == 5 && std::string_view(values[1]) == "cameras")
        return ShowHowCamerasFare(values[2], std::atof(values[3]), std::atoi(values[4])), 0;
    if (count == 3 && std::string_view(values[1]) == "race") return Drive(std::atoi(values[2])), 0;
    const auto work = all.find(count > 1 ? values[1] : "");
    if (work == all.end())
        return fmt::print("speed race | watch | replay | picture | props | heaps | arenas | scripts\n"), 2;
    work->second();
}
