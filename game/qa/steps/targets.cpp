//     expect target "text=NO" "path=Dialog/" index=0 for=10        something to press that fits is there within so many seconds
//     expect target at=0.5,0.1                                     the same, at a place in shares of the screen
//     expect no target "text=NO"                                   it goes away
#include "game/qa/steps/targets.h"

#include <algorithm>
#include <vector>

#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/input/on_screen.h"
#include "engine/input/screen.h"
#include "engine/ui/survey.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace game {
namespace {

bool Same(const std::string& a, const std::string& b) { return a == b || InCapitals(a) == InCapitals(b); }

struct Sought {
    Target target;
    std::optional<Vec2> at;
    double seconds = 10;

    explicit Sought(const std::vector<std::string>& words) {
        for (const std::string& word : words) {
            const std::size_t middle = std::min(word.find('='), word.size());
            const std::string key = word.substr(0, middle), value = word.substr(std::min(middle + 1, word.size()));
            if (key == "text") target.text = value;
            else if (key == "path") target.path = value;
            else if (key == "index") target.index = std::stoi(value);
            else if (key == "for") seconds = std::stod(value);
            else if (key == "at" && value.contains(','))
                at = Vec2(std::stof(value), std::stof(value.substr(value.find(',') + 1)));
            else throw ArgumentError("Say text=, path=, index=, at=X,Y or for=SECONDS");
        }
    }

    bool IsThere() const {
        if (at) return ui::PressableAt({at->x * float(Screen::Width()), at->y * float(Screen::Height())}).has_value();
        if (Find(target)) return true;
        return target.path.empty() && target.index == 0 && !target.text.empty() && ui::IsShown(target.text);
    }
};

Task<> Expect(std::vector<std::string> words, bool isThere) {
    const Sought sought(words);
    for (const double latest = Time::Real() + sought.seconds; sought.IsThere() != isThere; co_await NextFrame())
        if (Time::Real() > latest) throw Error(isThere ? "Nothing to press fits" : "It is still there");
}
Task<> ExpectTarget(std::vector<std::string> words) { return Expect(std::move(words), true); }
Task<> ExpectNoTarget(std::vector<std::string> words) { return Expect(std::move(words), false); }

const TourStep target{"expect target", &ExpectTarget}, noTarget{"expect no target", &ExpectNoTarget};

}  // namespace

std::optional<Vec2> Find(const Target& target) {
    int index = target.index;
    for (const ui::Pressable& one : ui::FindPressables())
        if ((target.text.empty() || Same(one.text, target.text) || Same(one.name, target.text)) &&
            one.path.contains(target.path) && index-- == 0)
            return one.place;
    return {};
}

std::string WhatIsThere() {
    std::vector<std::string> all;
    for (const ui::Pressable& one : ui::FindPressables())
        if (const std::string& name = one.text.empty() ? one.name : one.text;
            !name.empty() && std::ranges::find(all, name) == all.end())
            all.push_back(name);
    std::string list;
    for (const std::string& name : all) list += (list.empty() ? "" : ", ") + name;
    return list.empty() ? "nothing to press" : list;
}

std::string AsWritten(const std::string& text) {
    if (Input::findOnScreen && Input::findOnScreen(text)) return text;
    for (const ui::Pressable& one : ui::FindPressables()) {
        if (Same(one.text, text)) return one.text;
        if (Same(one.name, text)) return one.name;
    }
    return text;
}

}  // namespace game
