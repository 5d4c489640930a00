// For tours of scripted modes.
//     add script Tag                     the open editor's level gets that mode, from a template or from a folder of
//                                        tests/tours/scripts, where mode.txt is the script, and plays it
//     test template Mods/Turbo           test-drives a mode or a mod that the game has, after the one before
//     add script KingOfTheHill Hill=Flag   with an object of the level as a setting, or a prop of the catalogue, or a plain
//                                          value
//     add script Tag AiTrucks=2          against so many computers
#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/core/tour.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/modes/levels/scripted/script_commands.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/run/scripts/level_references.h"
#include "game/scripting/ide/templates.h"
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

Task<> AddScript(std::vector<std::string> words) {
    auto* const level = Find::First<ScriptedModeData>(Inactive::Include);
    if (words.empty() || !level) throw ArgumentError("Say the name of a script, in the editor");
    level->SetGameModeEnabled(true);
    int trucks = 0;
    std::erase_if(words, [&](const std::string& word) {
        return word.starts_with("AiTrucks=") && ((trucks = std::stoi(word.substr(9))), true);
    });
    const ScriptTemplate* const known = ScriptTemplateStore::Catalog().Find(ScriptedModeData::ModeKind, words[0]);
    const auto id = known ? level->CreateEntry(ScriptedModeData::ModeKind, "", words[0])
                          : std::optional(level->AddEntry(false, ReadScript(words[0], trucks)));
    level->PickMode(id.value());
    for (std::size_t i = 1; i < words.size(); i++) {
        const std::size_t middle = words[i].find('=');
        const std::string field = words[i].substr(0, middle), value = words[i].substr(middle + 1);
        SceneObject* const object = Find::ByName(value);
        const std::vector<std::string> props = PropKeys::KeysNamed(value, false);
        const std::string stored = object ? ScriptEntityId::Reference(*object) : !props.empty() ? props[0] : value;
        if (!level->SetProperty(*id, field, stored)) throw Error("There is no such object or setting");
    }
    co_await NextFrame();
    if (!level->ModeToPlay(*id)) throw Error("It cannot be played");
}

Task<> TestTemplate(std::vector<std::string> words) {
    static std::string last;
    KrbScriptCommands level;
    if (words.empty() || !level.IsOpen()) throw ArgumentError("Say the key of a template, in the editor");
    if (level.Stop())
        while (level.IsTesting() || GameModeMachine::loading) co_await NextFrame();
    level.DeleteEntry(last);
    co_await NextFrame();
    const auto id = level.CreateEntry(words[0].starts_with("Mods/") ? "mod" : "mode", "", words[0]);
    if (!id) throw Error("There is no such template");
    last = *id;
    co_await NextFrame();
    if (const auto refused = level.StartTest(*id)) throw Error(*refused);
}

const TourStep addScript{"add script", &AddScript};
const TourStep testTemplate{"test template", &TestTemplate};

}  // namespace
}  // namespace game
