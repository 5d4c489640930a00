#include "game/qa/runs/stuck.h"

#include <algorithm>
#include <ranges>

#include "engine/app/tour_player.h"
#include "engine/core/time.h"
#include "engine/scene/scenes.h"
#include "engine/ui/survey.h"

using namespace engine;

namespace game {
namespace {

// What a player could do at this moment.
Json::Map UiNow() {
    constexpr std::size_t kMost = 50;
    Json::List all;
    for (const ui::Pressable& one : ui::FindPressables() | std::views::take(kMost))
        all.push_back(
            Json::Map{{"name", one.name}, {"text", one.text}, {"path", one.path}, {"x", one.place.x}, {"y", one.place.y}});
    return {{"scene", Scenes::Active().Name()},
            {"timeScale", Time::Scale()},
            {"frame", int64_t(Time::Frame())},
            {"selectables", std::move(all)}};
}

// How a line would name them.
Json::List Locators() {
    constexpr std::size_t kMost = 12;
    Json::List all;
    for (const Sight& one : Sight::All()) {
        if (all.size() == kMost) break;
        if (!one.IsControl() || !one.IsOnScreen()) continue;
        if (const std::string words = Search::WordsFor(one); !words.empty())
            all.push_back(Json::Map{{"object", one.Name()}, {"search", words}});
    }
    return all;
}

}  // namespace

Json::Map DescribeStuck(const Stuck& stuck) {
    constexpr std::size_t kLongestLog = 6000;
    const bool isElement = stuck.kind == "element";
    return {{"kind", stuck.kind},
            {"action", isElement ? stuck.text : ""},
            {"search", isElement ? stuck.target : ""},
            {"goal", stuck.kind == "goal" ? stuck.target : ""},
            {"reason", stuck.reason},
            {"step", stuck.step},
            {"line", stuck.line},
            {"ui", UiNow()},
            {"locators", Locators()},
            {"logs", stuck.log.substr(stuck.log.size() - std::min(stuck.log.size(), kLongestLog))}};
}

std::optional<Search> SearchIn(const std::string& line) {
    static constexpr std::string_view kSeek[] = {"tap", "click", "point", "drag", "haul", "slide", "pick"};
    const std::vector<std::string> words = WordsIn(line);
    for (const std::string& word : words)
        if (std::optional<Search> search = Search::Read(word)) return search;
    const bool isName = words.size() > 1 && std::ranges::find(kSeek, words[0]) != std::end(kSeek) &&
                        !words[1].starts_with("at=") && words[1].find_first_not_of("0123456789.-") != std::string::npos;
    return isName ? Search::Of({{"any", words[1]}}) : std::nullopt;
}

}  // namespace game
