#include "game/qa/runs/stuck.h"

#include <algorithm>
#include <ranges>

#include "engine/app/tour_player.h"
#include "engine/core/time.h"
#include "engine/scene/scenes.h"
#include "engine/ui/survey.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/qa/automation/interface.h"

using namespace engine;

namespace game {
namespace {

// What a player could do at this moment, and what their fields and sliders say.
Json::Map UiNow() {
    constexpr std::size_t kMost = 50, kMostInputs = 8;
    Json::List all, inputs;
    for (const Json& each : InterfaceOnScreen()) {
        const Json::Map& node = *each.AsMap();
        if (!node.GetBool("visible") || all.size() == kMost) continue;
        if (node.GetString("type") == "TextField" && inputs.size() < kMostInputs)
            inputs.push_back(Json::Map{{"name", node["name"]}, {"value", node.GetString("value")}});
        if (!node.GetBool("interactable")) continue;
        Json::Map control;
        for (const char* key : {"name", "type", "text", "path", "value", "interactable", "reachable", "rect"})
            if (node.Has(key)) control.Set(key, node[key]);
        all.push_back(std::move(control));
    }
    Json::Map now{{"scene", Scenes::Active().Name()}, {"timeScale", Time::Scale()}, {"frame", int64_t(Time::Frame())}};
    if (const UXMLDialog* const top = UXMLDialog::TopModal()) now.Set("topModal", top->GetObject().Name());
    if (const std::optional<ui::Pressable> focused = ui::PressableInFocus()) now.Set("focusedName", focused->name);
    return now.Set("selectables", std::move(all)).Set("inputs", std::move(inputs));
}

// How a line of a tour could name the controls that can be seen.
Json::List Locators() {
    constexpr std::size_t kMost = 12, kMostWords = 5;
    Json::List all;
    for (const Sight& one : Sight::All()) {
        if (all.size() == kMost) break;
        if (!one.IsControl() || !one.IsOnScreen()) continue;
        const std::vector<std::string> words = Search::WordsFor(one, kMostWords);
        if (words.empty()) continue;
        Json::Map control{{"object", one.Name()}, {"search", words[0]}};
        if (words.size() > 1) control.Set("or", Json::List(words.begin() + 1, words.end()));
        all.push_back(std::move(control));
    }
    return all;
}

}  // namespace

Json::Map DescribeStuck(const Stuck& stuck) {
    constexpr std::size_t kLongestLog = 6000;
    const bool isElement = stuck.kind == "element";
    Json::Map all{{"kind", stuck.kind},
                  {"action", isElement ? stuck.action : ""},
                  {"search", isElement ? stuck.target : ""},
                  {"goal", stuck.kind == "goal" ? stuck.target : ""},
                  {"reason", stuck.reason},
                  {"step", stuck.step},
                  {"line", stuck.line}};
    for (const auto& [key, value] : stuck.more) all.Set(key, value);
    return all.Set("ui", UiNow())
        .Set("locators", Locators())
        .Set("logs", stuck.log.substr(stuck.log.size() - std::min(stuck.log.size(), kLongestLog)));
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
