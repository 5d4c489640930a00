// Until something is so:
//     expect no text "LOADING" 10      it goes away within so many seconds, also as a part of longer texts
//     expect clipboard "http"          something with this text was copied
//     expect scene change 30
//     expect frame rate 30 60          so many frames a second, over two seconds, within a minute
//     expect file Shared/Poster_       the game soon leaves a file in its folder whose name begins so
//     settle 20 5 10                   until five frames in a row are as quick as 20 a second; goes on after 10 s anyway
//     fast forward 4 "A goal" for=60   four times as fast, until the goal ("": any new one) is reached or the scene changes; for
//                                      60 s at most. With "on" at the end, another scene does not end it
#include <fmt/format.h>

#include <algorithm>
#include <filesystem>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/input/screen.h"
#include "engine/scene/scenes.h"
#include "engine/ui/survey.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/qa/goals.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

Task<> ExpectNoText(Words words) {
    if (words.empty() || words.size() > 2) throw ArgumentError("Say one text, in quotes, and how long to wait");
    const double latest = Time::Real() + (words.size() == 2 ? std::stod(words[1]) : 10);
    for (; ui::IsShown(words[0]); co_await NextFrame())
        if (Time::Real() > latest) throw Error("It is still there");
}

Task<> ExpectClipboard(Words words) {
    if (words.size() != 1) throw ArgumentError("Say one text, in quotes");
    if (!Screen::Clipboard().contains(words[0])) throw Error("There is \"" + Screen::Clipboard() + '"');
    co_return;
}

Task<> ExpectSceneChange(Words words) {
    const Scene before = Scenes::Active();
    const double seconds = words.empty() ? 30 : std::stod(words[0]), latest = Time::Real() + seconds;
    for (; Scenes::Active() == before; co_await NextFrame())
        if (Time::Real() > latest) throw Error(fmt::format("scene did not change within {}s", seconds));
}

Task<> ExpectFile(Words words) {
    constexpr double kPatience = 10;  // seconds
    const Path wanted = Files::In(Application::Info().persistent, words.at(0));
    const std::string begins = wanted.filename().string();
    for (const double latest = Time::Real() + kPatience;; co_await NextFrame()) {
        std::error_code none;
        for (const auto& file : std::filesystem::directory_iterator(wanted.parent_path(), none))
            if (file.path().filename().string().starts_with(begins)) co_return;
        if (Time::Real() > latest) throw Error("There is no such file");
    }
}
const TourStep file{"expect file", &ExpectFile};

Task<> FastForward(Words words) {
    const bool goesOn = std::erase(words, "on") > 0;
    double seconds = 120;
    if (!words.empty() && words.back().starts_with("for=")) {
        seconds = std::stod(words.back().substr(4));
        words.pop_back();
    }
    if (words.empty() || words.size() > 2) throw ArgumentError("Say how many times as fast, and if you like a goal");
    const auto reached = std::make_shared<bool>();
    Subscription listening;
    if (words.size() > 1)
        listening = GoalReporter::Reached.Add([reached, goal = words[1]](const std::string& id, bool repeat) {
            *reached |= goal.empty() ? !repeat : id == goal;
        });
    const Scene before = Scenes::Active();
    const double latest = Time::Real() + seconds;
    const float scale = std::clamp(std::stof(words[0]), 1.0f, 100.0f);
    const auto faster = Timescale::Set(scale);
    while (!*reached && (goesOn || Scenes::Active() == before)) {
        if (Time::Real() >= latest) throw Error(fmt::format("no scene change or goal within {}s at {}×", seconds, scale));
        co_await NextFrame();
    }
}

// The word at index n, read as a number.
double NumberAt(const Words& words, std::size_t n, double otherwise) {
    return n < words.size() ? std::stod(words[n]) : otherwise;
}

Task<> ExpectFrameRate(Words words) {
    if (words.empty()) throw ArgumentError("Say how many frames a second, and how long to wait for them");
    const double wanted = NumberAt(words, 0, 30), timeout = NumberAt(words, 1, 60), latest = Time::Real() + timeout,
                 sample = std::clamp(NumberAt(words, 2, 2), 0.1, 60.0);
    for (double rate = 0; rate < wanted;) {
        if (Time::Real() >= latest)
            throw Error(fmt::format("did not reach target within {}s, but {:.1f} frames a second", timeout, rate));
        const double begun = Time::Real();
        int frames = 0;
        for (; Time::Real() < begun + sample; frames++) co_await NextFrame();
        rate = frames / (Time::Real() - begun);
    }
}

Task<> Settle(Words words) {
    const double longest = 1 / std::max(NumberAt(words, 0, 20), 0.1), latest = Time::Real() + NumberAt(words, 2, 10);
    const int wanted = int(NumberAt(words, 1, 5));
    for (int quick = 0; quick < wanted && Time::Real() < latest;) {
        const double before = Time::Real();
        co_await NextFrame();
        quick = Time::Real() - before <= longest ? quick + 1 : 0;
    }
}

const TourStep noText{"expect no text", &ExpectNoText}, clipboard{"expect clipboard", &ExpectClipboard},
    sceneChange{"expect scene change", &ExpectSceneChange}, frameRate{"expect frame rate", &ExpectFrameRate},
    settle{"settle", &Settle}, fastForward{"fast forward", &FastForward};

}  // namespace
}  // namespace game
