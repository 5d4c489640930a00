//     expect target "type=Button; near=Sound" for=10    what fits is there within so many seconds: see search.h
//     expect target "name=price" "says=250 $"           and says exactly that
//     expect target name=ghost says=On                  or is set to that
//     expect target at=0.5,0.1                          something to press, at a place in shares of the screen
//     expect no target "text=NO"                        it goes away
#include "game/qa/steps/targets.h"

#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/input/screen.h"
#include "engine/ui/survey.h"
#include "game/qa/automation/search.h"

using namespace engine;

namespace game {
namespace {

struct Sought {
    std::optional<Search> target;
    std::optional<Vec2> at;
    std::optional<std::string> says;
    double seconds = 10;

    explicit Sought(const std::vector<std::string>& words) {
        std::string described;
        for (const std::string& word : words) {
            const std::size_t middle = std::min(word.find('='), word.size());
            const std::string key = word.substr(0, middle), value = word.substr(std::min(middle + 1, word.size()));
            if (key == "for") seconds = std::stod(value);
            else if (key == "says") says = value;
            else if (key == "at" && value.contains(','))
                at = Vec2(std::stof(value), std::stof(value.substr(value.find(',') + 1)));
            else described += (described.empty() ? "" : "; ") + word;
        }
        target = Search::Read(described);
        if (!target && !at)
            throw ArgumentError("Say text=, name=, type=, path= and so on, or at=X,Y; and perhaps for=SECONDS");
    }

    bool IsThere() const {
        if (at) return ui::PressableAt({at->x * float(Screen::Width()), at->y * float(Screen::Height())}).has_value();
        const std::vector<Sight> found = target->FindAll();
        if (target->index < 0 || std::size_t(target->index) >= found.size()) return false;
        if (!says) return true;
        const Sight& one = found[std::size_t(target->index)];
        const std::vector<std::string> texts = one.Texts();
        return std::ranges::find(texts, *says) != texts.end() || one.Setting() == *says;
    }
};

// Something that goes may come back at once, as when one screen follows another, so it must be away for half a second.
Task<> Expect(std::vector<std::string> words, bool isThere) {
    const Sought sought(words);
    const double steady = isThere ? 0 : 0.5, latest = Time::Real() + sought.seconds + steady;
    for (double since = Time::Real();; co_await NextFrame()) {
        const double now = Time::Real();
        if (sought.IsThere() != isThere) since = now;
        else if (now - since >= steady) break;
        if (now > latest) throw Error(fmt::format("timed out after {}s", sought.seconds));
    }
}
Task<> ExpectTarget(std::vector<std::string> words) { return Expect(std::move(words), true); }
Task<> ExpectNoTarget(std::vector<std::string> words) { return Expect(std::move(words), false); }

const TourStep target{"expect target", &ExpectTarget}, noTarget{"expect no target", &ExpectNoTarget};

}  // namespace

std::string WhatIsThere() {
    std::vector<std::string> all;
    for (const ui::Pressable& one : ui::FindPressables())
        if (const std::string name = one.text.empty() && !one.name.empty() ? "name=" + one.name : one.text;
            !name.empty() && std::ranges::find(all, name) == all.end())
            all.push_back(name);
    std::string list;
    for (const std::string& name : all) list += (list.empty() ? "" : ", ") + name;
    return list.empty() ? "nothing to press" : list;
}

}  // namespace game
