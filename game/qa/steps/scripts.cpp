// For tours of scripted modes.
//     add script Tag                     the open editor's level gets that mode, from a template or from a folder of
//                                        tests/tours/scripts, where mode.txt is the script, and plays it. Or a mod
//     test script Mods/Turbo             test-drives this script, or mod, in place of the last one
//     add script KingOfTheHill Hill=Flag   with an object of the level as a setting, or a prop of the catalogue, or a plain
//                                          value. A list has a "+" between its objects
//     add script Tag AiTrucks=2          against two computer drivers
#include <filesystem>
#include <fstream>
#include <ranges>
#include <sstream>

#include "engine/core/tour.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/modes/levels/scripted/script_commands.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/run/scripts/level_references.h"
#include "game/run/scripts/template_store.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

ScriptEntry ReadScript(const std::string& name, int trucks) {
    ScriptEntry entry;
    entry.aiTrucks = trucks;
    entry.name = name;
    for (const auto& file : std::filesystem::directory_iterator("tests/tours/scripts/" + name)) {
        std::ostringstream text;
        text << std::ifstream(file.path()).rdbuf();
        const std::string part = file.path().filename().string();
        (part == "mode.txt" ? entry.source : entry.files[part]) = text.str();
    }
    return entry;
}

// "Hill=Flag": an object of the level, a prop of the catalogue, or a plain value.
void SetFields(ScriptedModeData& level, const std::string& id, std::span<const std::string> settings) {
    for (const std::string& each : settings) {
        const std::size_t middle = each.find('=');
        const std::string field = each.substr(0, middle), value = each.substr(middle + 1);
        std::vector<std::string> items;
        for (const auto part : std::views::split(value, '+')) {
            const std::string item{std::string_view(part)};
            SceneObject* const object = Find::ByName(item);
            const std::vector<std::string> props = PropKeys::KeysNamed(item, false);
            items.push_back(object ? ScriptEntityId::Reference(*object) : !props.empty() ? props[0] : item);
        }
        if (!level.SetProperty(id, field, items.size() == 1 ? items[0] : ScriptPropertyInfo::FormatList(items)))
            throw Error("There is no such object or setting: " + each);
    }
}

std::string Add(ScriptedModeData& level, std::vector<std::string> words) {
    int trucks = 0;
    std::erase_if(words, [&](const std::string& word) {
        return word.starts_with("AiTrucks=") && ((trucks = std::stoi(word.substr(9))), true);
    });
    const bool isMod = words[0].starts_with("Mods/");
    const auto kind = isMod ? ScriptedModeData::ModKind : ScriptedModeData::ModeKind;
    const auto id = ScriptTemplateStore::Catalog().Find(kind, words[0])
                        ? level.CreateEntry(kind, "", words[0])
                        : std::optional(level.AddEntry(isMod, ReadScript(words[0], trucks)));
    SetFields(level, id.value(), std::span(words).subspan(1));
    return *id;
}

ScriptedModeData& OpenLevel(const std::vector<std::string>& words) {
    auto* const level = Find::First<ScriptedModeData>(Inactive::Include);
    if (words.empty() || !level) throw ArgumentError("Say the name of a script, in the editor");
    return *level;
}

Task<> AddScript(std::vector<std::string> words) {
    ScriptedModeData& level = OpenLevel(words);
    level.SetGameModeEnabled(true);
    const bool isMod = words[0].starts_with("Mods/");
    const std::string id = Add(level, std::move(words));
    if (isMod) co_return;
    level.PickMode(id);
    co_await NextFrame();
    if (!level.ModeToPlay(id)) throw Error("It cannot be played");
}

Task<> TestScript(std::vector<std::string> words) {
    static std::string last;
    KrbScriptCommands commands;
    OpenLevel(words);
    if (commands.Stop())
        while (commands.IsTesting() || GameModeMachine::loading) co_await NextFrame();
    commands.DeleteEntry(last);
    co_await NextFrame();
    last = Add(OpenLevel(words), words);
    co_await NextFrame();
    if (const auto refused = commands.StartTest(last)) throw Error(*refused);
}

const TourStep addScript{"add script", &AddScript};
const TourStep testScript{"test script", &TestScript};

}  // namespace
}  // namespace game
