// Whatever comes again must look as it did the first time: a second race, a match after a match, the editor after a drive.
//     mark screen racing      remembers what can be read and pressed now
//     expect screen racing    that is the same again, but for numbers. What comes and goes has a few seconds to do so
#include <algorithm>
#include <cctype>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/ui/survey.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;
using Screen = std::set<std::string>;

// Numbers differ each time, such as clocks and points. What holds no letters besides is left out.
std::string WithoutNumbers(std::string_view text) {
    std::string left;
    for (const char c : text)
        if (!std::isdigit(static_cast<unsigned char>(c))) left += c;
    const bool says = std::ranges::any_of(left, [](char c) { return c < 0 || std::isalpha(static_cast<unsigned char>(c)); });
    return says ? left : "";
}

Screen Now() {
    Screen now;
    for (const std::string& text : ui::FindTexts()) now.insert('"' + WithoutNumbers(text) + '"');
    for (const ui::Pressable& one : ui::FindPressables()) now.insert(WithoutNumbers(one.name));
    now.erase("\"\""), now.erase("");
    return now;
}

std::map<std::string, Screen> marked;

Task<> Mark(Words words) {
    marked[words.at(0)] = Now();
    co_return;
}

Task<> ExpectSame(Words words) {
    constexpr double kPatience = 3;  // seconds
    const Screen& before = marked.at(words.at(0));
    Screen now = Now();
    for (const double latest = Time::Real() + kPatience; now != before; now = Now(), co_await NextFrame()) {
        if (Time::Real() < latest) continue;
        std::vector<std::string> gone, come;
        std::ranges::set_difference(before, now, std::back_inserter(gone));
        std::ranges::set_difference(now, before, std::back_inserter(come));
        std::string apart = "It isn't as before.";
        for (const std::string& one : gone) apart += " Missing: " + one;
        for (const std::string& one : come) apart += " New: " + one;
        throw Error(apart);
    }
}

const TourStep mark{"mark screen", &Mark}, same{"expect screen", &ExpectSame};

}  // namespace
}  // namespace game
