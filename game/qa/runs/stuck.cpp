#include "game/qa/runs/stuck.h"

#include <algorithm>
#include <ranges>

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
            {"action", isElement ? stuck.target : ""},
            {"search", isElement ? stuck.target : ""},
            {"goal", stuck.kind == "goal" ? stuck.target : ""},
            {"reason", stuck.reason},
            {"step", stuck.step},
            {"line", stuck.line},
            {"ui", UiNow()},
            {"locators", Locators()},
            {"logs", stuck.log.substr(stuck.log.size() - std::min(stuck.log.size(), kLongestLog))}};
}

std::optional<Search> SearchIn(std::string_view line) {
    std::string word;
    bool isQuoted = false;
    for (std::size_t at = 0; at <= line.size(); at++) {
        const char c = at < line.size() ? line[at] : ' ';
        if (isQuoted && c == '\\' && at + 1 < line.size()) word += line[++at];
        else if (c == '"') isQuoted = !isQuoted;
        else if (c != ' ' || isQuoted) word += c;
        else {
            if (const std::optional<Search> search = Search::Read(word)) return search;
            word.clear();
        }
    }
    return {};
}

}  // namespace game
