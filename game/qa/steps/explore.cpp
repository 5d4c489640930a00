// Presses whatever can be pressed, as somebody who doesn't know the game:
//     explore 60 [7] [but EXIT]        for 60 s, by the dice of seed 7
//     explore until stuck              until three times nothing could be pressed
#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/ui/survey.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

Task<> Step(const char* name, Words words) { return TourStep::Find(name)->run(std::move(words)); }

Task<> Explore(Words words) {
    const auto but = std::ranges::find(words, "but");
    const Words spared(but == words.end() ? but : but + 1, words.end());
    words.erase(but, words.end());
    const bool untilStuck = words == Words{"until", "stuck"};
    if (!untilStuck && (words.empty() || words.size() > 2)) throw ArgumentError("Say how many seconds, or: until stuck");
    constexpr double kLongest = 600;
    const double until = Time::Real() + (untilStuck ? kLongest : std::min(std::stod(words[0]), kLongest));
    Random dice(!untilStuck && words.size() == 2 ? std::stoi(words[1]) : 1);

    int pressed = 0;
    for (int stuck = 0; Time::Real() < until && !(untilStuck && stuck == 3);) {
        std::vector<ui::Pressable> all = ui::FindPressables();
        std::erase_if(all, [&](const ui::Pressable& one) { return std::ranges::find(spared, one.name) != spared.end(); });
        if (all.empty()) {
            stuck++;
            co_await Step("keys", {"Escape"});
        } else {
            stuck = 0;
            const ui::Pressable& next = all[std::size_t(dice.Range(0, int(all.size())))];
            Log::Info(fmt::format("[explore] {}: {}", ++pressed, next.name));
            co_await Step("click", {std::to_string(next.place.x), std::to_string(next.place.y)});
        }
        co_await RealSeconds(0.5);
    }
    Log::Info(fmt::format("[explore] pressed {} times", pressed));
}

const TourStep explore{"explore", &Explore};

}  // namespace
}  // namespace game
